import { computed, shallowRef, watch } from 'vue'
import { fetchPortfolioSummary } from '@/link/vault/portfolio'
import type { PortfolioSummary } from '@/protocol/vault'
import { getActiveBookId } from '@/storage/active-book'
import { live } from '@/storage/live'
import { useRequest } from '@/ui/use-request'
import type { VaultLock } from './vault-lock'

/** What the investments of the active book are worth, as long as the vault is open. */
export function createVaultSummary({ isUnlocked, vaultGeneration }: VaultLock) {
  const summary = shallowRef<PortfolioSummary>()
  const { busy: isRefreshing, ask, drop } = useRequest()

  async function refreshVaultSummary() {
    if (!isUnlocked.value || isRefreshing.value) return
    await ask(async (current) => {
      summary.value = await current(fetchPortfolioSummary())
    })
  }

  function forget() {
    drop()
    summary.value = undefined
  }

  watch(vaultGeneration, forget, { flush: 'sync' })
  // Another book has other investments.
  watch(live(getActiveBookId), () => {
    forget()
    void refreshVaultSummary()
  })

  return {
    isRefreshing,
    refreshVaultSummary,
    vaultTotalValuation: computed(() => summary.value?.total_valuation ?? 0),
    vaultDailyPnl: computed(() => summary.value?.daily_pnl ?? 0),
    vaultTotalPnl: computed(() => summary.value?.total_pnl ?? 0),
    vaultHoldingsCount: computed(() => summary.value?.holdings_count ?? 0),
  }
}
