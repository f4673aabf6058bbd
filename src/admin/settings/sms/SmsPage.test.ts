/*
 * Mounts the SMS settings page against replaced answers and checks three things: that typed values
 * survive reads in the background, that the push address follows the lock of the console, and that
 * a test message reports its result on the page. Signing in and unlocking happen before each test,
 * while each test mounts the page itself, after its answers are in place.
 */
import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setAdminPrivilegeToken } from '@/link/login/privileges'
import { answerRequests, emptyDevice, refusal, signInHere } from '@/link/test-household'
import { announce } from '@/platform/events'
import { globalDialog } from '@/ui/dialogs/dialogs'
import { mountInConsole } from '../../test-console'
import SmsPage from './SmsPage.vue'

const CONFIG = '/api/admin/sms/config'
/**
 * What the server holds. The access key secret is already masked here and goes back unchanged with
 * a save.
 */
const STORED = {
  enabled: false,
  provider: 'webhook',
  access_key_id: '',
  access_key_secret: '************',
  sign_name: '禾禾记账',
  template_code: '',
  login_template_code: '',
  webhook_url: 'http://192.168.1.20/sms',
  expire_seconds: 300,
}

let page: VueWrapper

beforeEach(async () => {
  emptyDevice()
  await signInHere({ userId: 'lin' })
  setAdminPrivilegeToken('unlocked')
})

afterEach(() => page.unmount())

test('what is typed stays until it is saved, and goes out with all that is not shown', async () => {
  const sent = answerRequests({
    [`GET ${CONFIG}`]: { data: STORED },
    [`POST ${CONFIG}`]: refusal(422, { detail: '请填写推送地址' }),
  })
  page = mountInConsole(SmsPage)
  await vi.waitFor(() => expect(page.find('[type=url]').exists()).toBe(true))
  await page.find('[type=url]').setValue('http://192.168.1.21/sms')
  await page.find('[role=switch]').trigger('click')
  // The page still reports the service as off, since that line follows the stored state and not
  // the switch.
  expect(page.text()).toContain('短信服务已关闭')

  const reads = sent.length
  // Sets off a read in the background. The test waits for its request before it saves, so that the
  // read has a chance to overwrite the form.
  announce('sync:completed')
  await vi.waitFor(() => expect(sent.length).toBeGreaterThan(reads))
  await page.find('form').trigger('submit')
  await vi.waitFor(() => expect(globalDialog.message).toBe('请填写推送地址'))
  const typed = { ...STORED, enabled: true, webhook_url: 'http://192.168.1.21/sms' }
  // The body holds the two changes and also the fields that nobody touched.
  expect(sent.at(-1)!.body).toEqual(typed)
  expect(page.find<HTMLInputElement>('[type=url]').element.value).toBe(typed.webhook_url)
})

test('the address is whole as long as the console is unlocked, unless another one was typed', async () => {
  // Without an argument the console is locked again, after the setup had unlocked it.
  setAdminPrivilegeToken()
  const masked = { data: { ...STORED, webhook_url: 'http://192.168.1.20/····' } }
  answerRequests({ [`GET ${CONFIG}`]: masked })
  page = mountInConsole(SmsPage)
  const shows = (address: string) =>
    vi.waitFor(() => expect(page.find<HTMLInputElement>('[type=url]').element.value).toBe(address))
  await shows(masked.data.webhook_url)

  answerRequests({ [`GET ${CONFIG}`]: { data: STORED } })
  setAdminPrivilegeToken('unlocked')
  await shows(STORED.webhook_url)
  // No request has an answer now, so the masked address can only come from the page itself.
  answerRequests({})
  setAdminPrivilegeToken()
  await shows(masked.data.webhook_url)

  await page.find('[type=url]').setValue('http://192.168.1.21/sms')
  const sent = answerRequests({ [`GET ${CONFIG}`]: { data: STORED } })
  setAdminPrivilegeToken('unlocked')
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  // Lets the answer of that one read arrive. Otherwise the check could pass before anything had
  // tried to replace the typed address.
  await flushPromises()
  await shows('http://192.168.1.21/sms')
})

test('a test tells in its place what became of it', async () => {
  // Kept in a variable because the test changes one entry later, and the next request then gets
  // the new answer.
  const answers: Record<string, unknown> = {
    [`GET ${CONFIG}`]: { data: STORED },
    'POST /api/admin/sms/test': refusal(424, { detail: '推送地址 5 秒内没有答复' }),
  }
  answerRequests(answers)
  page = mountInConsole(SmsPage)
  await vi.waitFor(() => expect(page.find('[type=tel]').exists()).toBe(true))
  const press = () => page.find('[type=tel]').trigger('submit')
  // Ten digits and a space make eleven characters, but only ten are left after trimming.
  await page.find('[type=tel]').setValue('1380000000 ')
  await press()
  expect(globalDialog.message).toBe('请输入有效的 11 位测试手机号')
  await page.find('[type=tel]').setValue('13800000001')
  await press()
  await vi.waitFor(() => expect(page.text()).toContain('测试失败 推送地址 5 秒内没有答复'))
  answers['POST /api/admin/sms/test'] = { message: '测试短信发送成功' }
  await press()
  await vi.waitFor(() => expect(page.text()).toContain('测试成功 测试短信发送成功'))
  // A success must also remove the failure of the earlier attempt.
  expect(page.text()).not.toContain('测试失败')
})
