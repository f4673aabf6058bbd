import { ref } from 'vue'
import { loginByCode } from '@/link/login/sign-in'
import { showToast } from '@/ui/dialogs/toast'
import { isPhone, normalizePhone } from './phone-number'
import { askBeforeAnew } from './begin-anew'
import { tell, type LoginSheet } from './use-login-sheet'
import type { SmsCode } from './use-sms-code'

export type SmsLogin = ReturnType<typeof useSmsLogin>

export function useSmsLogin(sheet: LoginSheet, sms: SmsCode) {
  const phone = ref(sheet.lastAccount.value)
  const code = ref('')

  async function requestCode() {
    if (sms.isResting()) return
    const number = normalizePhone(phone.value)
    if (!isPhone(number)) return tell('请输入有效的 11 位手机号码', '提示', '📱')
    await sms.send(number, codeSent, '发送失败')
  }

  function codeSent(toldCode: string) {
    if (toldCode) code.value = toldCode
    if (toldCode) tell(`验证码已发送！测试验证码为: ${toldCode}`, '发送成功', '📨')
    else showToast('验证码已发送！')
  }

  const submit = sheet.onlyOnce('登录失败', async () => {
    const number = normalizePhone(phone.value)
    if (!isPhone(number)) return tell('请输入正确的11位手机号', '提示', '📱')
    if (!code.value.trim()) return tell('请输入验证码', '提示', '🔑')
    const reply = await askBeforeAnew(number, (held) => loginByCode(number, code.value.trim(), held))
    if (!reply) return
    sheet.signedIn(reply.user!)
    showToast('登录成功，欢迎使用！')
  })

  return { phone, code, requestCode, submit }
}
