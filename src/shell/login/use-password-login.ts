import { ref, watch } from 'vue'
import { Failure, sentenceOf } from '@/base/failure'
import { loginByPassword, verify2FALogin, wechatLogin } from '@/link/login/sign-in'
import { isNativeShell, WEB_ENTRY_ID } from '@/platform/run-mode'
import type { StoredUser } from '@/protocol/people'
import { showToast } from '@/ui/dialogs/toast'
import { askBeforeAnew } from './begin-anew'
import { rememberAccount, rememberAvatar } from './last-account'
import { loginName } from './phone-number'
import { tell, type LoginSheet } from './use-login-sheet'

export type PasswordLogin = ReturnType<typeof usePasswordLogin>

/** Signs in with a password: for the last account, or for the one that is typed. */
export function usePasswordLogin(sheet: LoginSheet) {
  const account = ref(sheet.lastAccount.value)
  const password = ref('')
  const error = ref('')
  const secondFactorToken = ref('')
  const secondFactorCode = ref('')

  watch([account, password, sheet.screen], () => (error.value = ''), { flush: 'sync' })

  const byPassword = (submit: () => Promise<void>) => async () => {
    await sheet.onlyOnce('登录失败', submit, '登录失败，密码错误或账号不存在')()
    error.value ||= sheet.failure.value
  }

  const submitLastAccount = byPassword(async () => {
    error.value = ''
    if (!sheet.agreed.value) return refuse('请先阅读并勾选用户协议与隐私协议')
    if (!password.value) return refuse('请输入登录密码')
    const user = await signIn(sheet.lastAccount.value)
    if (!user) return
    sheet.signedIn(user)
    showToast(`欢迎回来，${user.nickname || user.username}！当前身份: ${roleOf(user)}`)
  })

  const submitAccount = byPassword(async () => {
    error.value = ''
    if (secondFactorToken.value) return submitSecondFactor()
    if (!account.value.trim()) return refuse('请输入手机号或账号')
    if (!password.value) return refuse('请输入登录密码')
    if (!sheet.agreed.value) return refuse('请先阅读并勾选用户协议与隐私协议', '请先同意协议')
    const name = loginName(account.value)
    const user = await signIn(name)
    if (!user) return
    if (isNativeShell()) rememberAccount(name)
    sheet.signedIn(user)
    showToast(`登录成功！当前身份: ${roleOf(user)}`)
  })

  const submitWechat = sheet.onlyOnce('微信登录失败', async () => {
    const { user } = await wechatLogin()
    sheet.signedIn(user!)
    showToast('微信授权成功，已同步您的记账账本！')
  })

  /** Gives the signed-in user, or nothing while the account's second factor is missing, or when they think better of it. */
  async function signIn(username: string) {
    const reply = await askBeforeAnew(username, (held) => loginByPassword(username, password.value, held))
    if (!reply) return undefined
    const { user, message, require_2fa, temp_token } = reply
    if (require_2fa) {
      askForSecondFactor(temp_token)
      return undefined
    }
    if (!user) throw new Failure(message || '登录响应数据异常，未获取到有效用户信息')
    if (isNativeShell()) rememberAvatar(user.avatar_url)
    return user
  }

  function askForSecondFactor(token?: string) {
    if (WEB_ENTRY_ID && token) {
      secondFactorToken.value = token
      password.value = ''
    } else {
      tell('该管理员账号已开启双因素安全认证 (2FA)，请前往管理后台完成口令验证登入。', '需要 2FA 核验', '🛡️')
    }
  }

  async function submitSecondFactor() {
    const code = secondFactorCode.value.trim()
    if (!code) {
      error.value = '请输入动态口令或恢复码'
      return
    }
    try {
      const { user } = await verify2FALogin(secondFactorToken.value, code)
      secondFactorToken.value = ''
      sheet.signedIn(user!)
    } catch (failure) {
      error.value = sentenceOf(failure, '验证失败，请重新输入')
      if (error.value.includes('过期')) secondFactorToken.value = ''
    }
  }

  function refuse(message: string, shorter = message) {
    error.value = message
    tell(shorter, '提示', '⚠️')
  }

  return {
    account,
    password,
    error,
    secondFactorToken,
    secondFactorCode,
    submitLastAccount,
    submitAccount,
    submitWechat,
  }
}

const roleOf = (user: StoredUser) => (user.role === 'admin' ? '系统管理员' : '普通用户')
