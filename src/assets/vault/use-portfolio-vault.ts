import { effectScope } from 'vue'
import { announce } from '@/platform/events'
import { keepChoice } from './vault-choices'
import { createVaultLock } from './vault-lock'
import { createVaultPin } from './vault-pin'
import { createVaultSummary } from './vault-summary'

let vault: ReturnType<typeof createVault> | undefined

/** The one vault of the page. It begins to watch over itself when it is first used, and never stops. */
export const usePortfolioVault = () => (vault ??= effectScope(true).run(createVault)!)

function createVault() {
  const lock = createVaultLock()
  const pin = createVaultPin(lock)
  const summary = createVaultSummary(lock)
  const [includeInNetAsset, chooseToInclude] = keepChoice('cq_vault_include_net')

  void pin.askForPin()
  addEventListener('auth:login', () => void pin.askForPin())

  function setIncludeInNetAsset(included: boolean) {
    chooseToInclude(included)
    announce('cq:vault-mode-changed', { includeInNetAsset: included })
  }

  return { ...lock, ...pin, ...summary, includeInNetAsset, setIncludeInNetAsset }
}
