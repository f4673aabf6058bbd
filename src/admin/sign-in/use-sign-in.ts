/*
 * Signs an operator in by password and, where the server asks for it, by a second code. A
 * temporary token from the first step marks that the second one is due. Both steps end in `admit`,
 * which lets only administrators through to `admitted`.
 */
import { computed, ref, type Ref } from 'vue'
import { Failure } from '@/base/failure'
import { logout } from '@/link/login/change-login'
import { loginByPassword, verify2FALogin } from '@/link/login/sign-in'
import type { LoginResponse } from '@/protocol/people'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { useDeed } from '@/ui/use-deed'

/** The password first, then a code, if the operator has a second factor. */
export function useSignIn(account: Ref<string>, admitted: () => void) {
  const { busy: loggingIn, attempt } = useDeed()
  const adminPwdInput = ref('')
  const twoFactorInput = ref('')
  const temp2FAToken = ref('')
  const require2FAStep = computed(() => temp2FAToken.value !== '')

  async function handleAdminStep1Login() {
    if (!account.value || !adminPwdInput.value) return showAppAlert('请输入管理员账号与密码', '提示', '⚠️')
    await attempt('登录失败', async () => {
      const reply = await loginByPassword(account.value.trim(), adminPwdInput.value)
      if (reply.require_2fa) temp2FAToken.value = reply.temp_token!
      else admit(reply, '非管理员账号无权访问 Backyard')
    })
    // Runs after a failure as well, so the password never stays in its field.
    adminPwdInput.value = ''
  }

  async function handleAdmin2FAVerify() {
    if (!twoFactorInput.value) return showAppAlert('请输入 2FA 动态码或恢复码', '提示', '⚠️')
    await attempt('核验失败', async () => {
      admit(await verify2FALogin(temp2FAToken.value, twoFactorInput.value.trim()), '需要管理员权限访问')
      // Reached only if `admit` did not throw, so other accounts get no welcome.
      showToast('2FA 认证通过，欢迎进入控制台！')
    })
    // The temporary token stays, so after a wrong code another one can be typed.
    twoFactorInput.value = ''
  }

  function admit({ user }: LoginResponse, otherwise: string) {
    if (user?.role !== 'admin') {
      // The login itself succeeded, so it has to be ended before the failure is reported.
      logout()
      throw new Failure(otherwise)
    }
    admitted()
  }

  // Without the token `require2FAStep` turns false, which leads back to the first step.
  const returnToPassword = () => (temp2FAToken.value = '')

  return {
    loggingIn,
    adminPwdInput,
    twoFactorInput,
    require2FAStep,
    handleAdminStep1Login,
    handleAdmin2FAVerify,
    returnToPassword,
  }
}
