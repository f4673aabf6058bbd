import { ref } from 'vue'
import { getVaultToken, setVaultToken } from '@/link/login/privileges'
import { androidBridge, askShell } from '@/platform/bridges'
import { createDisposables } from '@/platform/disposables'
import { announce } from '@/platform/events'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'

export const VAULT_AUTO_LOCK_MS = 180_000

export type VaultLock = ReturnType<typeof createVaultLock>

/** Whether the vault is open on this page: as long as the link holds a vault token. */
export function createVaultLock() {
  const isUnlocked = ref(false)
  /** Rises with every lock. */
  const vaultGeneration = ref(0)

  /** Opens the vault with a token that the server gave. */
  function unlockVault(token?: string) {
    if (token) setVaultToken(token)
    if (!getVaultToken()) return
    isUnlocked.value = true
    secureWindow(true)
    announce('cq:vault-unlocked')
  }

  function lockVault() {
    vaultGeneration.value += 1
    isUnlocked.value = false
    setVaultToken()
    secureWindow(false)
    announce('cq:vault-locked')
  }

  /**
   * For work with a wait in it: tells afterwards whether the answer is still wanted. After a lock, or for another person,
   * it is not.
   */
  function begin(): () => boolean {
    const generation = vaultGeneration.value
    const identity = captureIdentity()
    return () => generation === vaultGeneration.value && isIdentityCurrent(identity, false)
  }

  followLocks()

  /** It locks with the login, with the application, and three minutes after it went out of sight. */
  function followLocks() {
    const { on } = createDisposables()
    on(window, 'auth:logout', lockVault)
    on(window, 'auth:login', lockVault)
    // It also hears itself, and is locked by then.
    on(window, 'cq:vault-locked', () => isUnlocked.value && lockVault())

    let timer: ReturnType<typeof setTimeout> | undefined
    let hiddenAt = 0
    on(document, 'visibilitychange', () => {
      clearTimeout(timer)
      if (document.hidden) {
        hiddenAt = Date.now()
        if (isUnlocked.value) timer = setTimeout(lockVault, VAULT_AUTO_LOCK_MS)
      } else if (isUnlocked.value && hiddenAt && Math.abs(Date.now() - hiddenAt) > VAULT_AUTO_LOCK_MS) {
        // Browsers stop the timers of pages that nobody sees, and a clock that was set back says nothing.
        lockVault()
      }
    })
  }

  return { isUnlocked, vaultGeneration, unlockVault, lockVault, begin }
}

/** While the vault is open, the phone keeps it out of its list of applications and out of pictures of the screen. */
function secureWindow(secure: boolean) {
  askShell(() => androidBridge()?.setWindowSecure?.(secure))
}
