import { watch } from 'vue'
import { forget, outlast } from '@/ui/outlast'
import { usePortfolioVault } from '../vault/use-portfolio-vault'

/** As `outlast`, until the vault is locked: nothing of it stays behind the lock. */
export function untilLocked<State extends object>(name: string, begin: () => State): State {
  const { vaultGeneration } = usePortfolioVault()
  return outlast(name, () => {
    watch(vaultGeneration, () => forget(name), { flush: 'sync' })
    return begin()
  })
}
