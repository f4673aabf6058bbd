import { ref } from 'vue'
import { registerAccount } from '@/link/login/sign-in'
import { appStorage } from '@/platform/app-storage'
import { showToast } from '@/ui/dialogs/toast'
import { askBeforeAnew } from './begin-anew'
import { rememberAccount } from './last-account'
import { waitingInvitation } from './invitation'
import { isPhone, normalizePhone } from './phone-number'
import { tell, type LoginSheet } from './use-login-sheet'
import type { SmsCode } from './use-sms-code'

const SHORTEST_PASSWORD = 6

export type Registration = ReturnType<typeof useRegistration>

export function useRegistration(sheet: LoginSheet, sms: SmsCode) {
  const phone = ref('')
  const password = ref('')
  const code = ref('')
  const inviteCode = ref(waitingInvitation())

  if (inviteCode.value && !appStorage.getItem('cq_token')) sheet.goTo('register')

  async function requestCode() {
    if (sms.isResting()) return
    const number = normalizePhone(phone.value)
    if (!isPhone(number)) return tell('请输入正确的11位手机号', '提示', '📱')
    await sms.send(number, (toldCode) => (code.value = toldCode || code.value), '失败')
  }

  const submit = sheet.onlyOnce('注册失败', async () => {
    const number = normalizePhone(phone.value)
    const withCode = sheet.offers.value.sms_enabled
    const invite = inviteCode.value.trim().toUpperCase()
    const missing = whatIsMissing(number, withCode)
    if (missing) return tell(...missing)

    const form = {
      phone: number,
      password: password.value,
      ...(withCode && { code: code.value.trim() }),
      ...(invite && { invite_code: invite }),
    }
    const reply = await askBeforeAnew(number, (held) => registerAccount({ ...form, held }))
    if (!reply) return
    rememberAccount(number)
    sheet.signedIn(reply.user!)
    showToast(reply.message || '注册成功并已为您创建独立专属账本！')
  })

  function whatIsMissing(number: string, withCode: boolean): Parameters<typeof tell> | undefined {
    const chosen = password.value.trim()
    if (!number) return ['请输入手机号', '提示', '📱']
    if (!isPhone(number)) return ['请输入正确的11位手机号码', '提示', '📱']
    if (!chosen) return ['请设置登录密码', '提示', '⚠️']
    if (chosen.length < SHORTEST_PASSWORD) return ['设置的登录密码至少需要 6 位字符', '提示', '⚠️']
    // Signing in takes the password as typed: a space that nobody sees would lock its owner out.
    if (chosen !== password.value) return ['登录密码的开头和结尾不能是空格', '提示', '⚠️']
    if (withCode && !code.value.trim()) return ['请填写短信验证码', '提示', '⚠️']
    return undefined
  }

  return { phone, password, code, inviteCode, requestCode, submit }
}
