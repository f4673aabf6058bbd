import { Failure } from '@/base/failure'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { mount } from '@vue/test-utils'
import { effectScope, nextTick } from 'vue'
import * as link from '@/link/login/sign-in'
import { LEDGER_UNPROVEN, NO_ANSWER } from '@/link/requests/api-errors'
import { until } from '@/link/test-household'
import type { HeldLedger, LoginResponse } from '@/protocol/people'
import { cancelDialog, confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { toast } from '@/ui/dialogs/toast'
import { pressEscape } from '@/ui/dialogs/use-dialog-focus'
import { keepInvitation } from './invitation'
import AuthModal from './AuthModal.vue'
import { useLoginSheet } from './use-login-sheet'
import { usePasswordLogin } from './use-password-login'
import { useRegistration } from './use-registration'
import { useSmsCode } from './use-sms-code'
import { useSmsLogin } from './use-sms-login'

const page = vi.hoisted(() => ({ webEntry: '', native: false, held: undefined as HeldLedger | undefined }))

vi.mock('@/link/login/sign-in')
vi.mock('@/link/login/held-ledger', () => ({ readHeldLedger: () => page.held }))
vi.mock('@/platform/run-mode', async (original) => ({
  ...(await original<object>()),
  get WEB_ENTRY_ID() {
    return page.webEntry
  },
  isNativeShell: () => page.native,
}))

const server = vi.mocked(link)
const user = { id: '7', username: '小禾', role: 'user' }
const signedIn = vi.fn()
let scope = effectScope()

const login = () =>
  scope.run(() => {
    const sheet = useLoginSheet(signedIn)
    const sms = useSmsCode()
    return {
      sheet,
      sms,
      byPassword: usePasswordLogin(sheet),
      bySms: useSmsLogin(sheet, sms),
      registration: useRegistration(sheet, sms),
    }
  })!

beforeEach(() => {
  vi.resetAllMocks()
  localStorage.clear()
  Object.assign(page, { webEntry: '', native: false, held: undefined })
  scope = effectScope()
  server.fetchAuthConfig.mockResolvedValue({ sms_enabled: true, allow_password_register: true })
  server.loginByPassword.mockResolvedValue({ token: 't', user })
  server.registerAccount.mockResolvedValue({ token: 't', user })
})

afterEach(() => {
  scope.stop()
  cancelDialog()
})

describe('with account and password', () => {
  test('asks for what is missing, one thing at a time, and keeps what was typed', async () => {
    const { sheet, byPassword } = login()
    sheet.agreed.value = false
    await byPassword.submitAccount()
    expect(byPassword.error.value).toBe('请输入手机号或账号')
    byPassword.account.value = '138 0013 8000'
    await byPassword.submitAccount()
    expect(byPassword.error.value).toBe('请输入登录密码')
    byPassword.password.value = ' secret '
    await byPassword.submitAccount()
    expect(globalDialog.message).toBe('请先同意协议')
    expect(server.loginByPassword).not.toHaveBeenCalled()

    sheet.agreed.value = true
    await byPassword.submitAccount()
    expect(server.loginByPassword).toHaveBeenCalledWith('13800138000', ' secret ', undefined)
    expect(signedIn).toHaveBeenCalledWith(user)
    expect(toast.message).toBe('登录成功！当前身份: 普通用户')
  })

  test('a refusal is shown, and the next try may succeed', async () => {
    const { sheet, byPassword } = login()
    Object.assign(byPassword.account, { value: 'xiaohe' })
    byPassword.password.value = 'wrong'
    server.loginByPassword.mockRejectedValueOnce(new Failure('密码错误'))
    await byPassword.submitAccount()
    expect(byPassword.error.value).toBe('密码错误')
    expect(globalDialog).toMatchObject({ title: '登录失败', message: '密码错误' })
    expect(sheet.busy.value).toBe(false)
    byPassword.password.value = 'right'
    expect(byPassword.error.value).toBe('')
    await byPassword.submitAccount()
    expect(signedIn).toHaveBeenCalledOnce()
  })

  test('the sheet knows when no server answers', async () => {
    const { sheet, byPassword } = login()
    Object.assign(byPassword.account, { value: 'xiaohe' })
    byPassword.password.value = 'secret'
    for (const [code, isSilent] of [
      ['REFUSED', false],
      [NO_ANSWER, true],
    ] as const) {
      server.loginByPassword.mockRejectedValueOnce(new Failure('登录失败', { code }))
      await byPassword.submitAccount()
      expect(sheet.isServerSilent.value).toBe(isSilent)
    }
  })

  test('a second factor is asked for on the web entry only', async () => {
    server.loginByPassword.mockResolvedValue({ code: 202, require_2fa: true, temp_token: 'half' })
    const { byPassword } = login()
    byPassword.account.value = 'admin'
    byPassword.password.value = 'secret'
    await byPassword.submitAccount()
    expect(globalDialog.title).toBe('需要 2FA 核验')
    expect(byPassword.secondFactorToken.value).toBe('')

    page.webEntry = 'x'.repeat(24)
    await byPassword.submitAccount()
    expect(byPassword.secondFactorToken.value).toBe('half')
    await byPassword.submitAccount()
    expect(byPassword.error.value).toBe('请输入动态口令或恢复码')

    byPassword.secondFactorCode.value = ' 123456 '
    server.verify2FALogin.mockResolvedValueOnce({ token: 't', user })
    await byPassword.submitAccount()
    expect(server.verify2FALogin).toHaveBeenCalledWith('half', '123456')
    expect(signedIn).toHaveBeenCalledWith(user)
  })

  test('an expired second factor leads back to the password', async () => {
    page.webEntry = 'x'.repeat(24)
    const { byPassword } = login()
    byPassword.secondFactorToken.value = 'half'
    byPassword.secondFactorCode.value = '123456'
    server.verify2FALogin.mockRejectedValueOnce(new Failure('登录请求已过期'))
    await byPassword.submitAccount()
    expect(byPassword.error.value).toBe('登录请求已过期')
    expect(byPassword.secondFactorToken.value).toBe('')
  })
})

test('while one screen waits for the server, no other sends anything', async () => {
  const { sheet, byPassword, bySms, registration } = login()
  let answer!: (reply: LoginResponse) => void
  server.loginByPassword.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  byPassword.account.value = 'xiaohe'
  byPassword.password.value = 'secret'
  const first = byPassword.submitAccount()
  bySms.phone.value = registration.phone.value = '13800138000'
  bySms.code.value = '1234'
  registration.password.value = 'secret'
  await Promise.all([byPassword.submitAccount(), byPassword.submitLastAccount(), byPassword.submitWechat()])
  await Promise.all([bySms.submit(), registration.submit()])
  answer({ token: 't', user })
  await first
  expect(server.loginByPassword).toHaveBeenCalledOnce()
  expect(server.loginByCode).not.toHaveBeenCalled()
  expect(server.wechatLogin).not.toHaveBeenCalled()
  expect(server.registerAccount).not.toHaveBeenCalled()
  expect(signedIn).toHaveBeenCalledOnce()
  expect(sheet.busy.value).toBe(false)
})

test('whoever waits for their ledger can not leave the login, and leaves it with the answer', async () => {
  const sheet = mount(AuthModal, { attachTo: document.body, props: { modelValue: true, canClose: true } })
  await nextTick()
  let answer!: (reply: LoginResponse) => void
  server.loginByPassword.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await sheet.get('[name=username]').setValue('xiaohe')
  await sheet.get('[name=password]').setValue('secret')
  await sheet.get('form').trigger('submit')
  pressEscape()
  await sheet.get('[aria-label=关闭]').trigger('click')
  expect(sheet.emitted('update:modelValue')).toBeUndefined()
  answer({ token: 't', user })
  await until(() => sheet.emitted('update:modelValue') !== undefined)
  sheet.unmount()
})

test('an invitation that was opened once opens no registration for those who have signed in since', async () => {
  keepInvitation('AB12')
  const { byPassword } = login()
  byPassword.account.value = 'xiaohe'
  byPassword.password.value = 'secret'
  await byPassword.submitAccount()
  expect(login().sheet.screen.value).toBe('custom_login')
})

describe('registration', () => {
  test.each([
    ['', '', '', '请输入手机号'],
    ['1380013800', '', '', '请输入正确的11位手机号码'],
    ['13800138000', '   ', '', '请设置登录密码'],
    ['13800138000', ' 12345 ', '', '设置的登录密码至少需要 6 位字符'],
    ['13800138000', '123456 ', '', '登录密码的开头和结尾不能是空格'],
    ['13800138000', '123456', ' ', '请填写短信验证码'],
  ])('of "%s" with "%s" and code "%s" says %s', async (phone, password, code, message) => {
    const { sheet, registration } = login()
    await until(() => sheet.offers.value.sms_enabled)
    registration.phone.value = phone
    registration.password.value = password
    registration.code.value = code
    await registration.submit()
    expect(globalDialog.message).toBe(message)
    expect(server.registerAccount).not.toHaveBeenCalled()
  })

  test('takes the invitation that waits and uses it up', async () => {
    keepInvitation(' ab12')
    const { sheet, registration } = login()
    expect(sheet.screen.value).toBe('register')
    expect(localStorage.getItem('cq_pending_invite')).toBe('AB12')

    registration.phone.value = '+86 138 0013 8000'
    registration.password.value = 'secret'
    await registration.submit()
    const form = { phone: '13800138000', password: 'secret', invite_code: 'AB12' }
    expect(server.registerAccount).toHaveBeenCalledWith(form)
    expect(localStorage.getItem('cq_pending_invite')).toBeNull()
    expect(localStorage.getItem('cq_last_phone')).toBe('13800138000')
  })
})

async function refuseHeld(held?: HeldLedger): Promise<LoginResponse> {
  if (held) throw new Failure('服务器已经不认识它', { code: LEDGER_UNPROVEN })
  return { token: 't', user }
}

test('whoever would get another ledger than the one on this device hears so first, and may go on', async () => {
  page.held = { user_id: '6', books: [] }
  server.registerAccount.mockImplementation(({ held }) => refuseHeld(held))
  server.loginByPassword.mockImplementation((_name, _password, held) => refuseHeld(held))
  server.loginByCode.mockImplementation((_phone, _code, held) => refuseHeld(held))
  const { byPassword, bySms, registration } = login()
  byPassword.account.value = bySms.phone.value = registration.phone.value = '13800138000'
  byPassword.password.value = registration.password.value = 'secret'
  bySms.code.value = registration.code.value = '123456'

  for (const submit of [registration.submit, byPassword.submitAccount, bySms.submit]) {
    for (const [answer, logins] of [
      [cancelDialog, 0],
      [confirmDialog, 1],
    ] as const) {
      signedIn.mockClear()
      const submitted = submit()
      await until(() => globalDialog.visible)
      expect(globalDialog.message).toBe('服务器已经不认识它')
      answer()
      await submitted
      expect(signedIn).toHaveBeenCalledTimes(logins)
    }
  }
})

test('a code by SMS is sent once a minute, whichever screen asks', async () => {
  vi.useFakeTimers()
  const { sms, bySms, registration } = login()
  bySms.phone.value = registration.phone.value = '13800138000'
  server.sendSmsCode.mockResolvedValue({ debug_code: '2468' })
  await Promise.all([bySms.requestCode(), registration.requestCode()])
  expect(server.sendSmsCode).toHaveBeenCalledOnce()
  expect(bySms.code.value).toBe('2468')
  vi.advanceTimersByTime(59_000)
  expect(sms.secondsLeft.value).toBe(1)
  vi.advanceTimersByTime(5_000)
  expect(sms.secondsLeft.value).toBe(0)
  await registration.requestCode()
  expect(server.sendSmsCode).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})

test('the last account is greeted in an app only, and a placeholder is none', () => {
  localStorage.setItem('cq_last_phone', '13800138000')
  expect(login().sheet.screen.value).toBe('custom_login')
  page.native = true
  expect(login().sheet).toMatchObject({
    screen: { value: 'password' },
    lastAccount: { value: '13800138000' },
  })
  localStorage.setItem('cq_last_phone', 'null')
  expect(login().sheet.screen.value).toBe('custom_login')
  expect(localStorage.getItem('cq_last_phone')).toBeNull()
})
