/*
 * Tests what an operator can do to accounts from the list of users, above all how this depends on
 * the unlock. Each test starts unlocked, with three people in the list, and talks to faked answers
 * that read `users` at each request. A test can thus change what the server knows by assigning
 * `users` and making the page ask again. `changes` leaves out the reading, so it shows what was
 * really done.
 */
import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { setAdminPrivilegeToken } from '@/link/login/privileges'
import { answerRequests, emptyDevice, refusal, signInHere, type SentRequest } from '@/link/test-household'
import { cancelDialog, confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { provideBooks } from '../books/use-books'
import { usePrivacy } from '../privacy/use-privacy'
import { mountInConsole } from '../test-console'
import UsersPage from './UsersPage.vue'

/**
 * The id equals the name, which is why the paths below contain `mama`.
 */
const person = (username: string, more = {}) => ({
  id: username,
  username,
  nickname: '',
  role: 'user',
  is_sub: false,
  status: 1,
  book_count: 2,
  tx_count: 1204,
  total_spent: 0,
  ai_points: 0,
  points: 0,
  ...more,
})

let users: ReturnType<typeof person>[]
let page: VueWrapper
let sent: SentRequest[]
let isUnlocking: () => boolean

/**
 * A parent around the page whose setup provides the books and hands the state of the unlock dialog
 * out to the tests.
 */
const Console = defineComponent(() => {
  provideBooks()
  const { show2FAUnlockModal } = usePrivacy()
  isUnlocking = () => show2FAUnlockModal.value
  return () => h(UsersPage)
})

beforeEach(async () => {
  emptyDevice()
  await signInHere({ userId: 'lin' })
  // Set before mounting, so the page begins unlocked. The same call without a token locks it.
  setAdminPrivilegeToken('clear')
  users = [person('mama'), person('papa'), person('lin', { role: 'admin' })]
  sent = answerRequests({
    'GET /api/admin/books': { data: [] },
    'GET /api/admin/users/search': ({ query }: SentRequest) => {
      // The list of possible main accounts asks with the role `main` and gets no admins.
      const items = users.filter(({ role }) => query.role !== 'main' || role !== 'admin')
      return { data: { items, total: 3, page: 1, total_pages: 1 } }
    },
    'POST /api/admin/users/mama/status': { status: 'ok' },
    'POST /api/admin/users/mama/reset-password': refusal(423, { detail: { code: 'CONSOLE_LOCKED' } }),
    'DELETE /api/admin/users/mama': refusal(409, { detail: '「家庭账本」里还有 3 位成员' }),
    'POST /api/admin/sub-accounts': { status: 'ok' },
  })
  page = mountInConsole(Console)
  await vi.waitFor(() => expect(page.text()).toContain('mama'))
})

afterEach(() => {
  page.unmount()
  // The dialog is shared by the whole module, so one left open would reach into the next test.
  cancelDialog()
})

/**
 * A label goes before the text, so buttons that repeat in each row can be told apart by the name
 * at its end.
 */
const button = (name: string) =>
  page.findAll('button').find((one) => (one.attributes('aria-label') ?? one.text()).includes(name))!
async function press(name: string) {
  await vi.waitFor(() => expect(button(name)).toBeTruthy())
  await button(name).trigger('click')
}
const field = (label: string) =>
  page
    .findAll('label')
    .find((one) => one.text().includes(label))!
    .find('input, select')
const told = (message: string) => vi.waitFor(() => expect(globalDialog.message).toContain(message))
const changes = () => sent.filter(({ method }) => method !== 'GET')

test('what would lead round the mask asks for the unlock first', async () => {
  setAdminPrivilegeToken()
  // Lets the page take in the lock before a button is pressed.
  await flushPromises()
  await press('重置用户登录密码：mama')
  expect(isUnlocking()).toBe(true)
  await press('+ 分配新子账号')
  expect(page.find('[role=dialog]').exists()).toBe(false)
  expect(globalDialog.visible).toBe(false)
})

test('a server that has forgotten the unlock locks the page, too', async () => {
  await press('重置用户登录密码：mama')
  // Nine characters, but seven without the spaces, so it is too short and no request goes out.
  globalDialog.inputValue = ' 7777777 '
  confirmDialog()
  await told('新密码长度不能少于 8 位')
  expect(changes()).toEqual([])

  await press('重置用户登录密码：mama')
  // Eight remain after trimming, which is just enough, and the trimmed password is what is sent.
  globalDialog.inputValue = ' 88888888 '
  confirmDialog()
  await vi.waitFor(() => expect(changes()[0]?.body).toEqual({ new_password: '88888888' }))
  await press('重置用户登录密码：mama')
  // The refusal with `CONSOLE_LOCKED` has ended the unlock here too, so the same button now asks
  // for it in place of a password.
  expect(isUnlocking()).toBe(true)
})

test('nobody is deleted by one click, and a refusal keeps what was typed', async () => {
  // `lin` is an admin and the one who is signed in, and gets no such button.
  expect(button('安全注销与数据清理：lin')).toBeUndefined()
  await press('安全注销与数据清理：mama')
  const isReady = async (typed: string) => {
    await field('二次防呆验证').setValue(typed)
    return !button('确认安全删除').element.disabled
  }
  // The name counts without outer spaces but in its exact case, so 'Mama' fails and ' mama '
  // passes. The word `confirm` counts in any case, and the name of somebody else does not help.
  const attempts = ['', 'Mama', 'papa', ' mama ', 'ConFirm']
  const ready = []
  for (const typed of attempts) if (await isReady(typed)) ready.push(typed)
  expect(ready).toEqual([' mama ', 'ConFirm'])

  await field('物理深度清理').setValue(false)
  await page.find('[role=dialog] form').trigger('submit')
  await told('「家庭账本」里还有 3 位成员')
  expect(changes()[0]!.query).toEqual({ confirm_text: 'ConFirm', purge: 'false' })
  // The last attempt is still in the field after the refusal, so the operator need not type it
  // again.
  expect((field('二次防呆验证').element as HTMLInputElement).value).toBe('ConFirm')
})

// The answer is a 502, yet the list already holds `child`. The page has to read the list after a
// failure as well, or the operator would make the account twice.
test('an account stands in the list also where only the answer to its making was lost', async () => {
  answerRequests({
    'GET /api/admin/users/search': { data: { items: [person('child')], total: 1, page: 1, total_pages: 1 } },
    'POST /api/admin/users': refusal(502),
  })
  await press('新增用户')
  await field('账号 / 手机号').setValue('child')
  await field('登录密码').setValue('88888888')
  await page.find('[role=dialog] form').trigger('submit')
  await told('服务器没有回应')
  await vi.waitFor(() => expect(page.find('table').text()).toContain('child'))
})

test('a dialog that is open when the unlock ends shows no number any more', async () => {
  users = [person('13800000001')]
  await page.find('form[role=search]').trigger('submit')
  // Leaves the question open and opens the second dialog over it, so that both hold the number
  // when the lock falls.
  await press('封禁该用户：13800000001')
  await told('【13800000001】')
  await press('安全注销与数据清理：13800000001')
  await field('二次防呆验证').setValue('13800000001')
  // From here on the server answers masked. Dropping the token then makes the page ask again.
  users = [person('138****0001')]
  setAdminPrivilegeToken()
  await vi.waitFor(() => expect(page.find('table').text()).toContain('138****0001'))
  expect(globalDialog.message).toContain('【138****0001】')
  expect(page.html()).not.toContain('13800000001')
  // Checked apart from the HTML, which does not contain what was typed into a field.
  expect((field('二次防呆验证').element as HTMLInputElement).value).toBe('')
})

test('a main account that is not to be seen any more is not chosen', async () => {
  await press('+ 分配新子账号')
  const main = () => field('所属主账号').element as HTMLSelectElement
  const names = () => [...main().options].map(({ text }) => text.trim())
  await vi.waitFor(() => expect(names()).toEqual(['请选择', 'mama', 'papa']))
  await field('所属主账号').setValue('mama')
  // Spaces alone count as no name.
  await field('子账号用户名').setValue('   ')
  await field('登录密码').setValue('88888888')
  await page.find('[role=dialog] form').trigger('submit')
  await told('请填写完整的子账号用户名和密码')
  await field('子账号用户名').setValue('child')
  await page.find('[role=dialog] form').trigger('submit')
  await told('子账号分配成功')

  await press('+ 分配新子账号')
  // The choice outlives the dialog, which is what makes the next step matter.
  await vi.waitFor(() => expect(main().value).toBe('mama'))
  users = [person('papa')]
  // Coming back online makes the page read again. `mama` is then no longer on offer, and the kept
  // choice has to fall back to none.
  window.dispatchEvent(new Event('online'))
  await vi.waitFor(() => expect(names()).toEqual(['请选择', 'papa']))
  expect(main().value).toBe('')
})
