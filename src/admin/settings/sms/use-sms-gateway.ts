/*
 * Reads and saves the SMS settings, gives the menu its badge and sends test messages. `useStored`
 * holds one shared answer of the server, from which both the form and the badge draw; the form
 * works on a copy of it. When the console is locked or unlocked, the address in that answer
 * changes, and a watch carries it into the form.
 */
import { computed, ref, watch } from 'vue'
import { maskAddress } from '@/base/mask-address'
import { ask } from '@/link/requests/ask'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useAnswer } from '@/ui/use-answer'
import { shared } from '../../kept'
import type { Badge } from '../../pages'
import { usePrivacy } from '../../privacy/use-privacy'
import { useUnlockedDeed } from '../../privacy/use-unlocked-deed'
import { useSettingsForm } from '../use-settings-form'

const useStored = shared(() => {
  const stored = useAnswer(() => ask('GET /api/admin/sms/config', {}, '获取短信服务配置失败'))
  const { answer, again } = stored
  const { isPrivilegeUnlocked } = usePrivacy()
  watch(isPrivilegeUnlocked, (isUnlocked) => {
    const data = answer.value?.data
    // At once, whether or not the server can be reached.
    if (data && !isUnlocked) answer.value = { data: { ...data, webhook_url: maskAddress(data.webhook_url) } }
    void again()
  })
  return stored
})

/** How codes reach the phones. */
export function useSmsGateway() {
  const stored = useStored()
  // The copy keeps typing in the form from changing the stored answer, on which the status and the
  // badge rest.
  const { form: smsForm, load } = useSettingsForm(stored, ({ data }) => ({ ...data }))
  const { busy: smsSaving, attempt } = useUnlockedDeed()
  void load()

  // The address is masked until the unlock. What was typed in its place stays.
  watch(stored.answer, (told, former) => {
    const form = smsForm.value
    // The form follows only if its address still equals the one from the former answer. Anything
    // else was typed and is left alone.
    if (told && form && form.webhook_url === former?.data.webhook_url)
      form.webhook_url = told.data.webhook_url
  })

  const handleSaveSmsConfig = () =>
    attempt('错误', async () => {
      // The whole form goes out, including fields that the page does not show.
      await ask('POST /api/admin/sms/config', { body: smsForm.value! }, '保存短信服务配置失败')
      void showAppAlert('短信中枢配置已成功保存！', '保存成功', '✅')
      // Fills the form anew with what the server holds after the save.
      await load()
    })

  return {
    smsForm,
    /** What holds now, whatever is being changed. */
    isEnabled: computed(() => stored.answer.value?.data.enabled),
    failure: stored.failure,
    load,
    smsSaving,
    handleSaveSmsConfig,
  }
}

export function useSmsBadge() {
  const { answer } = useStored()
  return computed((): Badge | undefined => {
    if (!answer.value) return undefined
    return answer.value.data.enabled
      ? { short: '开启', inHub: '已启用', tone: 'bg-emerald/10 text-emerald' }
      : { short: '关闭', inHub: '关闭', tone: 'bg-amber-soft text-warning' }
  })
}

/** Sends a message by what is stored, not by what is being changed. */
export function useSmsTest() {
  const testPhoneInput = ref('')
  const message = ref('')
  const { busy: testingSms, failure, attempt } = useUnlockedDeed({ inPlace: true })

  function handleTestSmsSend() {
    const phone = testPhoneInput.value.trim()
    if (phone.length < 11) return showAppAlert('请输入有效的 11 位测试手机号', '提示', '📱')
    // Clears the last success, so that it cannot stand beside a new failure.
    message.value = ''
    return attempt('测试短信发送失败', async () => {
      message.value = (await ask('POST /api/admin/sms/test', { body: { phone } }, '测试短信发送失败')).message
    })
  }

  return { testPhoneInput, testingSms, message, failure, handleTestSmsSend }
}
