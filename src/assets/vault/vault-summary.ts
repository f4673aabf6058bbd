/*
 * Fetches the portfolio summary while the vault is unlocked and derives four figures from that one
 * answer. Each is zero while the vault is locked or no answer is there, so a zero alone doesn't
 * prove that nothing is held.
 */
import { computed } from 'vue'
import { fetchPortfolioSummary } from '@/link/vault/portfolio'
import { useAnswer } from '@/ui/use-answer'
import type { VaultLock } from './vault-lock'

/** What the investments of the active book are worth, as long as the vault is open. */
export function createVaultSummary({ isUnlocked, vaultGeneration }: VaultLock) {
  const {
    answer,
    busy: isRefreshing,
    again,
  } = useAnswer(() => {
    // Read for its dependency alone; the value itself isn't used.
    void vaultGeneration.value
    return isUnlocked.value ? fetchPortfolioSummary() : undefined
  })

  const figure = (name: 'total_valuation' | 'daily_pnl' | 'total_pnl' | 'holdings_count') =>
    computed(() => (isUnlocked.value && answer.value?.[name]) || 0)

  return {
    isRefreshing,
    // While a refresh is running, another call resolves at once instead of waiting for it.
    refreshVaultSummary: async () => void (isRefreshing.value || (await again())),
    vaultTotalValuation: figure('total_valuation'),
    vaultDailyPnl: figure('daily_pnl'),
    vaultTotalPnl: figure('total_pnl'),
    vaultHoldingsCount: figure('holdings_count'),
  }
}
