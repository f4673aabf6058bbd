/*
 * Mounts the whole security page and works it by its buttons and fields, beside a `usePrivacy`
 * through which the tests lock and unlock the console. `answers` holds what the server says by
 * default; a test that needs another reply calls `answerRequests` again with a changed copy. The
 * first tests cover the private web address, the others the second factor from its setup to its
 * activation.
 */
import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { answerRequests, emptyDevice, refusal, signInHere, type SentRequest } from '@/link/test-household'
import { cancelDialog, confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { usePrivacy } from '../../privacy/use-privacy'
import { mountInConsole } from '../../test-console'
import SecurityPage from './SecurityPage.vue'

const ENTRY = '/api/admin/system/web-entry'
const TOGGLE = 'POST /api/admin/2fa/toggle'
/**
 * The 43 characters lie within the 24 to 86 that the page accepts.
 */
const ADDRESS = `/ledger/${'k'.repeat(43)}/`

let page: VueWrapper
let privacy: ReturnType<typeof usePrivacy>
let answers: Parameters<typeof answerRequests>[0]
let sent: SentRequest[]

beforeEach(async () => {
  emptyDevice()
  await signInHere({ userId: 'lin' })
  answers = {
    'GET /api/admin/2fa/status': { data: { enabled: false } },
    'POST /api/admin/2fa/setup': { data: { secret: 'K7QXG2LD', recovery_codes: ['7KQ4-M9XD'] } },
    [TOGGLE]: { status: 'ok' },
    [`GET ${ENTRY}`]: { path: ADDRESS },
  }
  sent = answerRequests(answers)
  page = mountInConsole(
    defineComponent(() => {
      privacy = usePrivacy()
      return () => h(SecurityPage)
    }),
  )
  // Waits for the status to arrive, so that the tests begin with a second factor known to be off.
  await shows('建议立即配置开启')
})

afterEach(async () => {
  await flushPromises()
  page.unmount()
  // The dialog lives outside the page, so one left open would reach into the next test.
  cancelDialog()
})

const shows = (text: string) => vi.waitFor(() => expect(page.text()).toContain(text))
const told = (message: string) => vi.waitFor(() => expect(globalDialog.message).toContain(message))
const find = (name: string) => page.findAll('button').find((button) => button.text().includes(name))!
const press = (name: string) => find(name).trigger('click')
/**
 * Lists the codes of the toggle requests in the current `sent`, in their order; other requests add
 * nothing.
 */
const codesSent = () =>
  sent.flatMap(({ method, path, body }) => (`${method} ${path}` === TOGGLE ? body.totp_code : []))

async function activate(code: string) {
  await page.get('input').setValue(code)
  await page.get('form').trigger('submit')
}

// Lengths 24 and 86 are the last ones accepted, 23 and 87 the first ones refused. The other cases
// lack the closing slash, contain a dot, name another host or are empty.
test.each([
  ['/ledger/' + 'k'.repeat(24) + '/', true],
  ['/ledger/' + 'k'.repeat(86) + '/', true],
  ['/ledger/' + 'k'.repeat(23) + '/', false],
  ['/ledger/' + 'k'.repeat(87) + '/', false],
  ['/ledger/' + 'k'.repeat(43), false],
  ['/ledger/' + 'k'.repeat(42) + './', false],
  ['//elsewhere.example/ledger/' + 'k'.repeat(43) + '/', false],
  ['', false],
])('%s is taken for the private address: %s', async (path, isTaken) => {
  sent = answerRequests({ ...answers, [`GET ${ENTRY}`]: { path } })
  await press('查看当前入口')
  await shows(isTaken ? '在新标签页打开' : '尚未设置 Web 入口。')
  // Comparing the whole list also proves that a refused path leaves no link on the page.
  expect(page.findAll('a').map((link) => new URL(link.attributes('href')!).pathname)).toEqual(
    isTaken ? [path] : [],
  )
})

test('the private address stays when it was not renewed', async () => {
  await press('查看当前入口')
  await shows('k'.repeat(43))
  await press('生成新入口')
  // Declining the question must end the renewal before any request is sent.
  cancelDialog()
  await page.vm.$nextTick()
  expect(sent.some(({ method, path }) => method === 'POST' && path === ENTRY)).toBe(false)

  // The server did answer here, though with a refusal, so the shown address is kept. Only a
  // missing answer clears it.
  answerRequests({ ...answers, [`POST ${ENTRY}`]: refusal(500) })
  await press('生成新入口')
  confirmDialog()
  await shows('暂时无法读取 Web 入口')
  expect(page.text()).toContain('k'.repeat(43))
})

test('whoever is locked is asked to unlock, and finds the second factor that this has made', async () => {
  await press('立即配置并开启 2FA')
  // The press opens the unlock instead, and no secret is shown yet.
  expect([privacy.show2FAUnlockModal.value, page.text().includes('TOTP 绑定密钥')]).toEqual([true, false])
  answerRequests({ ...answers, 'GET /api/admin/2fa/status': { data: { enabled: true } } })
  // The unlock changes the privilege, which makes the page read the status again and find it
  // enabled.
  privacy.unlock('right', 900)
  await shows('2FA 生效中')
})

test('a new second factor waits for a code that is right', async () => {
  privacy.unlock('right', 900)
  await press('立即配置并开启 2FA')
  await shows('7KQ4-M9XD')
  // Five characters are stopped on the page with a message.
  await activate('12345')
  await told('请输入 Authenticator 生成的 6 位动态验证码')
  cancelDialog()

  // `sent` starts anew here, so the codes counted below are those tried from now on.
  sent = answerRequests({ ...answers, [TOGGLE]: refusal(400, { detail: '动态口令不对' }) })
  await activate('123456')
  await told('动态口令不对')
  cancelDialog()
  // A refused code leaves the secret and the recovery codes on the screen, so the operator can try
  // another code.
  expect([page.text().includes('7KQ4-M9XD'), codesSent()]).toEqual([true, ['123456']])

  // The status still answers that the factor is off. The page shows it as on because an accepted
  // toggle sets the answer itself, after that read.
  sent = answerRequests(answers)
  await activate('123456')
  await shows('2FA 生效中')
  expect(page.text()).not.toContain('7KQ4-M9XD')
})

test('a second factor counts also where only the answer was lost', async () => {
  privacy.unlock('right', 900)
  await press('立即配置并开启 2FA')
  await shows('7KQ4-M9XD')
  // The toggle is refused, yet the status says enabled. The read that follows every toggle finds
  // this and clears the setup from the screen.
  answerRequests({ [TOGGLE]: refusal(502), 'GET /api/admin/2fa/status': { data: { enabled: true } } })
  await activate('123456')
  await shows('2FA 生效中')
  expect(page.text()).not.toContain('7KQ4-M9XD')
})

test('a new second factor that nobody has activated leaves the screen with the lock', async () => {
  privacy.unlock('right', 900)
  await press('立即配置并开启 2FA')
  await shows('7KQ4-M9XD')
  privacy.handleManualLock()
  await vi.waitFor(() => expect(page.text()).not.toContain('7KQ4-M9XD'))
})

test('a server that has forgotten the unlock has the operator unlock again', async () => {
  privacy.unlock('right', 900)
  const locked = refusal(423, { detail: { code: 'CONSOLE_LOCKED', message: '请先解锁明文' } })
  answerRequests({ ...answers, 'POST /api/admin/2fa/setup': locked })
  await press('立即配置并开启 2FA')
  await vi.waitFor(() => expect(privacy.show2FAUnlockModal.value).toBe(true))
  // The refusal for a locked console ends the local unlock too, and opens the unlock window in
  // place of an error dialog.
  expect([privacy.isPrivilegeUnlocked.value, globalDialog.visible]).toEqual([false, false])
})
