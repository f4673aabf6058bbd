import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { Failure } from '@/base/failure'
import { ask } from '@/link/requests/ask'
import type { Unlocked } from '@/protocol/console/unlock'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'
import { usePrivacy } from './use-privacy'

/** Where the server does not say how long it lasts. */
const USUAL_SECONDS = 900

const CODE_MISSING = '请输入 6 位 TOTP 口令或 8 位应急恢复码'

/** Proves who the operator is: by a code, or by the login password as long as they have no second factor. */
export function useUnlock() {
  const { show2FAUnlockModal, unlock } = usePrivacy()
  const { answer, failure, again } = useAnswer(() =>
    ask('GET /api/admin/auth/privacy-status', {}, '获取 2FA 隐私保护状态失败'),
  )
  const { busy: isUnlockingPrivacy, failure: unlockError, attempt, giveUp } = useDeed({ inPlace: true })
  const has2faConfigured = computed(() => answer.value?.data.has_2fa_configured)
  const input2FACode = ref('')
  const isBlank = computed(() => !input2FACode.value.trim())
  /** A second factor that was made just now. It is shown this once. */
  const initialSetupData = shallowRef<Unlocked>()

  async function handleUnlockPrivacy() {
    const isDone = await attempt('2FA 口令核验失败，请核对后重试', async (current) => {
      if (isBlank.value) throw new Failure(has2faConfigured.value ? CODE_MISSING : '请输入登录密码')
      // Blanks may belong to a password.
      const code = has2faConfigured.value ? input2FACode.value.trim() : input2FACode.value
      const request = ask('POST /api/admin/auth/unlock-privacy', { body: { code } }, '2FA 口令核验失败')
      const { data } = await current(request)
      if (data.is_new_setup) initialSetupData.value = data
      else show2FAUnlockModal.value = false
      unlock(data.token, data.expires_in || USUAL_SECONDS)
    })
    // A first unlock may have been made elsewhere, or its answer lost: from then on a code is asked for.
    if (!isDone || initialSetupData.value) void again()
  }

  function close() {
    show2FAUnlockModal.value = false
  }

  function forget() {
    giveUp()
    input2FACode.value = ''
    initialSetupData.value = undefined
  }

  watch(show2FAUnlockModal, forget)
  // The login has ended, and somebody else may sit down here.
  onScopeDispose(() => {
    close()
    giveUp()
  })

  return {
    show2FAUnlockModal,
    has2faConfigured,
    failure,
    again,
    input2FACode,
    isBlank,
    isUnlockingPrivacy,
    unlockError,
    initialSetupData,
    handleUnlockPrivacy,
    close,
  }
}
