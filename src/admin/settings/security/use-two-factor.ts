/*
 * Keeps whether the operator's second factor is on, and switches it on or off. Switching on takes
 * two steps: `prepare` fetches a new secret to show, and `confirmActivate2FA` sends a code made
 * from it. Both ways end in `toggle`, which reads the status again. The watches clear the setup
 * data as soon as the status changes or the console is locked. The badge draws on the same shared
 * state.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { ask } from '@/link/requests/ask'
import type { NewSecondFactor } from '@/protocol/console/security'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useAnswer } from '@/ui/use-answer'
import { shared } from '../../kept'
import type { Badge } from '../../pages'
import { usePrivacy } from '../../privacy/use-privacy'
import { useUnlockedDeed } from '../../privacy/use-unlocked-deed'

const CODE_LENGTH = 6

/** The second factor of this operator, which the login and the unlock ask for. */
export const useTwoFactor = shared(() => {
  const { answer, failure, again } = useAnswer(() =>
    ask('GET /api/admin/2fa/status', {}, '获取 2FA 状态失败'),
  )
  // Undefined until a status has been read, which is why the badge stays away until then.
  const twoFAEnabled = computed(() => answer.value?.data.enabled)
  /** One that is shown now, and counts once a code of it was typed. */
  const twoFASetupData = shallowRef<NewSecondFactor>()
  const { privilege } = usePrivacy()
  watch(privilege, () => {
    // Whoever passes by a locked console must not find its next key there.
    if (!privilege.value) twoFASetupData.value = undefined
    // The first unlock makes one.
    void again()
  })
  const verifyCodeInput = ref('')
  // However the change became known, by a toggle or by a mere read, the secret and the typed code
  // have served their purpose.
  watch(twoFAEnabled, () => {
    twoFASetupData.value = undefined
    verifyCodeInput.value = ''
  })
  const { busy, attempt } = useUnlockedDeed()

  async function toggle(enabled: boolean, totp_code?: string) {
    const sent = { body: { enabled, totp_code } }
    // Reads again after a failure too: the server may have switched although its reply was lost.
    // The failure still reaches the caller.
    await ask('POST /api/admin/2fa/toggle', sent, '更新 2FA 状态失败').finally(again)
    // Comes after the read and only after a success, so the accepted value holds even if that read
    // brought an older one.
    answer.value = { data: { enabled } }
  }

  const handleToggle2FA = () => (twoFAEnabled.value ? switchOff() : prepare())

  const prepare = () =>
    attempt('生成失败', async () => {
      twoFASetupData.value = (await ask('POST /api/admin/2fa/setup', {}, '生成 2FA 失败')).data
    })

  const switchOff = () =>
    attempt('操作失败', async () => {
      // Declining leaves the deed without a request or a message.
      if (!(await showAppConfirm('确定要关闭 2FA 保护吗？', '关闭 2FA', '⚠️'))) return
      await toggle(false)
      void showAppAlert('2FA 保护已成功关闭', '提示', '✅')
    })

  function confirmActivate2FA() {
    if (verifyCodeInput.value.length !== CODE_LENGTH) {
      return showAppAlert('请输入 Authenticator 生成的 6 位动态验证码', '提示', '⚠️')
    }
    return attempt('激活失败', async () => {
      await toggle(true, verifyCodeInput.value.trim())
      void showAppAlert('2FA 双因素安全保护已成功激活！', '激活成功', '🎉')
    })
  }

  return {
    twoFAEnabled,
    failure,
    load2FAStatus: again,
    twoFASetupData,
    verifyCodeInput,
    busy,
    handleToggle2FA,
    confirmActivate2FA,
  }
})

export function useTwoFactorBadge() {
  const { twoFAEnabled } = useTwoFactor()
  return computed((): Badge | undefined => {
    if (twoFAEnabled.value === undefined) return undefined
    return twoFAEnabled.value
      ? { short: '2FA保护', inHub: '已保护', tone: 'bg-emerald/10 text-emerald' }
      : { short: '未开启', inHub: '未开启', tone: 'bg-ground text-muted' }
  })
}
