import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { setAdminPrivilegeToken } from '@/link/login/privileges'
import { answerRequests, emptyDevice, later, signInHere, type SentRequest } from '@/link/test-household'
import { cancelDialog, confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { ALL_BOOKS, useBookChoice } from '../books/use-book-choice'
import { provideBooks } from '../books/use-books'
import { usePrivacy } from '../privacy/use-privacy'
import { mountInConsole } from '../test-console'
import MembersPage from './MembersPage.vue'

const HOME = { id: 'home', name: '家庭账本' }
const TRIP = { id: 'trip', name: '旅行' }

const XIAOHE = {
  id: 'xiaohe',
  username: 'xiaohe',
  nickname: '小禾',
  role: 'viewer',
  can_add: 0,
  can_edit: 0,
  can_delete: 0,
  can_export: 1,
}
const MEMBERS = 'GET /api/admin/books/home/members'
const OWNER = { id: 'mama', username: 'mama', nickname: '' }
const GRANDMA = { id: 'grandma', username: 'grandma', nickname: '' }

let page: VueWrapper
let sent: SentRequest[]
let choice: ReturnType<typeof useBookChoice>
let privacy: ReturnType<typeof usePrivacy>
let answers: Record<string, unknown>

const Console = defineComponent(() => {
  choice = useBookChoice()
  privacy = usePrivacy()
  choice.selectedBook.value = HOME
  provideBooks()
  return () => h(MembersPage)
})

beforeEach(async () => {
  emptyDevice()
  cancelDialog()
  await signInHere({ userId: 'lin' })
  setAdminPrivilegeToken('clear')
  answers = {
    'GET /api/admin/books': { data: [HOME, TRIP].map((book) => ({ ...book, owner_username: 'mama' })) },
    [MEMBERS]: { data: [XIAOHE] },
    'GET /api/admin/books/trip/members': { data: [] },
    'GET /api/admin/users/search': { data: { items: [OWNER, GRANDMA] } },
    'POST /api/admin/books/home/members': { status: 'ok' },
    'DELETE /api/admin/books/home/members/xiaohe': { message: '' },
  }
  sent = answerRequests(answers)
  page = mountInConsole(Console)
  await shows('xiaohe')
})

afterEach(() => page.unmount())

const shows = (text: string) => vi.waitFor(() => expect(page.text()).toContain(text))
const dialog = () => document.querySelector('[role=dialog]')
const button = (name: string) =>
  [...document.querySelectorAll('button')].find((one) => (one.title || one.textContent).includes(name))
const open = () => vi.waitFor(() => (button('+ 指派账本协作者')!.click(), expect(dialog()).not.toBeNull()))

async function choose(person: string) {
  const people = dialog()!.querySelector('select')!
  await vi.waitFor(() => expect([...people.options].map(({ value }) => value)).toContain(person))
  people.value = person
  people.dispatchEvent(new Event('change'))
  await page.vm.$nextTick()
}

test('whoever changes one right of a member leaves them the others', async () => {
  await open()
  await choose('xiaohe')
  const boxes = [...dialog()!.querySelectorAll<HTMLInputElement>('[type=checkbox]')]
  const ticked = () => boxes.map(({ checked }) => checked)
  expect(ticked()).toEqual([false, false, false, true])
  await choose('grandma')
  expect(dialog()!.textContent).not.toContain('mama')
  expect(ticked()).toEqual([true, true, false, true])
  await choose('xiaohe')
  boxes[3]!.click()
  button('保存权限授权')!.click()
  await vi.waitFor(() => expect(globalDialog.message).toBe('协作者权限配置成功！'))
  const { id: user_id, username: _, nickname: __, ...rights } = XIAOHE
  expect(sent.find(({ method }) => method === 'POST')!.body).toEqual({ user_id, ...rights, can_export: 0 })
})

test('whoever has to unlock again in between finds the form as it was', async () => {
  await open()
  await choose('grandma')
  setAdminPrivilegeToken()
  button('保存权限授权')!.click()
  await vi.waitFor(() => expect(privacy.show2FAUnlockModal.value).toBe(true))
  expect(sent.some(({ method }) => method === 'POST')).toBe(false)

  setAdminPrivilegeToken('clear again')
  await vi.waitFor(() => expect(dialog()!.querySelector('select')!.value).toBe('grandma'))
  button('保存权限授权')!.click()
  await vi.waitFor(() => expect(globalDialog.message).toBe('协作者权限配置成功！'))
  expect(sent.find(({ method }) => method === 'POST')!.body).toMatchObject({ user_id: 'grandma' })
})

test('nobody gets a right who is no longer among those to choose from', async () => {
  await open()
  await choose('grandma')
  answers['GET /api/admin/users/search'] = { data: { items: [] } }
  window.dispatchEvent(new Event('online'))
  await vi.waitFor(() => expect(dialog()!.textContent).not.toContain('grandma'))
  button('保存权限授权')!.click()
  await vi.waitFor(() => expect(globalDialog.message).toBe('请选择协同用户'))
  expect(sent.some(({ method }) => method === 'POST')).toBe(false)
})

test('the people of one book never stand under another, and are removed from their own', async () => {
  const late = later<unknown>()
  answers[MEMBERS] = () => late.promise
  choice.selectedBook.value = TRIP
  await shows('当前账本尚未添加外部协作者')
  choice.selectedBook.value = HOME
  await shows('正在读取')
  choice.selectedBook.value = TRIP
  late.settle({ data: [XIAOHE] })
  await shows('当前账本尚未添加外部协作者')
  expect(page.text()).not.toContain('xiaohe')

  choice.selectedBook.value = HOME
  await shows('xiaohe')
  button('移除协同成员')!.click()
  await vi.waitFor(() => expect(globalDialog.message).toBe('确定要移除协作者【xiaohe】吗？'))
  choice.selectedBook.value = TRIP
  confirmDialog()
  await vi.waitFor(() => expect(globalDialog.message).toBe('已成功移除该协作者'))
  expect(sent.find(({ method }) => method === 'DELETE')!.path).toBe('/api/admin/books/home/members/xiaohe')
})

test('with all books chosen nobody can be added, and while locked one unlocks first', async () => {
  setAdminPrivilegeToken()
  await shows('xiaohe')
  await vi.waitFor(() => {
    button('+ 指派账本协作者')!.click()
    expect(privacy.show2FAUnlockModal.value).toBe(true)
  })
  expect(dialog()).toBeNull()
  sent.length = 0
  choice.selectedBook.value = ALL_BOOKS
  await shows('请先在上方选择一个账本')
  expect(button('+ 指派账本协作者')).toBeUndefined()
  expect(sent.filter(({ path }) => path.includes('members'))).toEqual([])
})
