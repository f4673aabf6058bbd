/*
 * Joins the lock, the passkeys, the PIN and the summary into one object that the whole page
 * shares. The lock is created first because the other parts are built upon it. At the start and
 * after each login, the questions about PIN and passkeys are put to the server anew.
 */
import { effectScope } from 'vue'
import { scopedStorageKey } from '@/link/copies/scoped-keys'
import { announce } from '@/platform/events'
import { live } from '@/storage/live'
import { purgeLegacyVaultCaches } from '@/storage/store/legacy-vault-caches'
import { storedSwitch } from '@/ui/stored-switch'
import { createVaultLock } from './vault-lock'
import { createVaultPasskeys } from './vault-passkeys'
import { createVaultPin } from './vault-pin'
import { createVaultSummary } from './vault-summary'

const inclusion = storedSwitch(() => scopedStorageKey('cq_vault_include_net', false), { inWords: true })

/**
 * Created in a detached scope, so its watchers outlive the component that happened to ask first.
 */
let vault: ReturnType<typeof createVault> | undefined

/** The one vault of the page. It begins to watch over itself when it is first used, and never stops. */
export const usePortfolioVault = () => (vault ??= effectScope(true).run(createVault)!)

function createVault() {
  const lock = createVaultLock()
  const passkeys = createVaultPasskeys(lock)
  const pin = createVaultPin(lock, passkeys.forgetPasskeys)
  const summary = createVaultSummary(lock)
  const includeInNetAsset = live(inclusion.isOn)

  learnAboutUser()
  addEventListener('auth:login', learnAboutUser)

  function learnAboutUser() {
    purgeLegacyVaultCaches().catch((error) =>
      console.warn('[Vault] 旧明文缓存清理失败，请关闭旧版本标签页:', error),
    )
    // Nobody waits for this answer, so a failure passes silently here.
    pin.askForPin().catch(() => {})
    void passkeys.askForPasskeys()
  }

  function setIncludeInNetAsset(included: boolean) {
    // Stored before it is announced, so that listeners already find the new choice.
    inclusion.turn(included)
    announce('cq:vault-mode-changed', { includeInNetAsset: included })
  }

  return { ...lock, ...pin, ...passkeys, ...summary, includeInNetAsset, setIncludeInNetAsset }
}
