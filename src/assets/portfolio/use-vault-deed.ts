import { ref } from 'vue'
import { sentenceOf } from '@/base/failure'
import { showAppAlert } from '@/ui/dialogs/dialogs'

const LOCKED = '投资金库安全凭证已锁定，请在金库首页输入 4 位 PIN 码解锁后重试保存'

/**
 * One change at a time, and an alert about the one that fails. It comes even when the vault has locked meanwhile and
 * taken the sheet away: nobody shall believe that their change was made.
 */
export function useVaultDeed() {
  const busy = ref(false)

  /** Tells whether it was done. */
  async function act(deed: () => Promise<unknown>, title: string, otherwise: string): Promise<boolean> {
    if (busy.value) return false
    busy.value = true
    try {
      await deed()
      return true
    } catch (error) {
      const reason = sentenceOf(error, otherwise)
      void (tellsOfLock(reason)
        ? showAppAlert(LOCKED, '金库已锁定', '🔒')
        : showAppAlert(reason, title, '❌'))
      return false
    } finally {
      busy.value = false
    }
  }

  return { busy, act }
}

export type VaultDeed = ReturnType<typeof useVaultDeed>

const tellsOfLock = (reason: string) => /423|Locked|PIN/.test(reason)
