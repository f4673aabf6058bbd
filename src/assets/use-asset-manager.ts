/*
 * Gathers the loaded figures, the receivables switch, the chart and the vault into one reactive
 * model `m` and one set of actions `a`. The totals are computed from the current summary, so a
 * reload, a flip of the switch or a change in the vault reaches them without a further call. The
 * vault's valuation joins the asset and net totals only while the conditions below hold, and debt
 * stays free of it. The door and `loadData` are handed out beside them for the caller's own use.
 */
import { computed, reactive, ref } from 'vue'
import { moneyText, splitMoneyText } from '@/ledger/money-text'
import { useFirstDownload } from '@/link/sync/first-download'
import { useSyncStatus } from '@/link/sync/sync-status'
import { show } from '@/shell/navigation'
import { currentTheme } from '@/ui/skins/worn-skin'
import type { AssetPageActions, AssetPageModel } from './asset-page'
import { accountsOf, debtRatio, sumAccounts, type AssetSide } from '@/ledger/assets/asset-totals'
import { useAssetChart } from './use-asset-chart'
import { useAssetFigures } from './use-asset-figures'
import { useReceivables } from './use-receivables'
import { useVaultDoor } from './vault/use-vault-door'

const HIDDEN = '****'

/** The asset tab: what its page shows, what can be done there, and what the application may ask of it. */
export function useAssetManager(
  dialogs: Pick<AssetPageActions, 'openAccountDetail' | 'openTransfer' | 'openCreateAsset'>,
) {
  const { figures, loadData } = useAssetFigures()
  const { included, toggle } = useReceivables()
  const door = useVaultDoor()
  const { isUnlocked, includeInNetAsset, isBiometricEnabled, vaultTotalValuation } = door.vault
  const opensChart = new URLSearchParams(location.search).get('sub_tab') === 'chart'
  const hideAmount = ref(false)

  const accounts = computed(() => accountsOf(figures.value.summary))
  // With a summary in USD, or one that is a local projection, this is true and `countedVault` is
  // 0, even if the vault is open and switched on.
  const isVaultApart = computed(
    () => Boolean(figures.value.summary?.local_projection) || figures.value.currency !== 'CNY',
  )
  const countedVault = computed(() =>
    isUnlocked.value && includeInNetAsset.value && !isVaultApart.value ? vaultTotalValuation.value : 0,
  )
  const totalOf = (side: AssetSide) =>
    computed(() => {
      const total = sumAccounts(accounts.value, { side, withReceivables: included.value })
      // A counted vault of 0 is falsy, so the sum of the accounts is then passed on as it came.
      const isWithVault = side !== 'debt' && countedVault.value
      // Adding two fractions can leave a binary remainder, so the result is rounded to cents: 0.1
      // + 0.2 gives 0.30000000000000004, times 100 rounds to 30, and 30 / 100 is 0.3.
      return isWithVault ? Math.round((total + countedVault.value) * 100) / 100 : total
    })
  const computedTotalAsset = totalOf('asset')
  const computedTotalDebt = totalOf('debt')

  // `reactive` unwraps the refs within: `m.currency` reads as plain text, and `m.hideAmount` stays
  // tied to the ref that `formatMoney` reads.
  const m: AssetPageModel = reactive({
    ...useAssetChart(figures, included),
    currentTheme,
    subTab: opensChart ? 'chart' : 'assets',
    isOnline: useSyncStatus().isOnline,
    hideAmount,
    currency: computed(() => figures.value.currency),
    assetSummary: computed(() => figures.value.summary),
    isBookAwaited: useFirstDownload().isAwaited,
    obstacle: computed(() => figures.value.obstacle),
    computedTotalAsset,
    computedTotalDebt,
    computedNetAsset: totalOf('net'),
    debtRatio: computed(() => debtRatio(computedTotalDebt.value, computedTotalAsset.value)),
    includeReceivablesInTotal: included,
    pendingAccounts: computed(() => figures.value.pendingAccounts),
    isUnlocked,
    isVaultOpening: door.isOpening,
    includeInNetAsset,
    isBiometricEnabled,
    vaultTotalValuation,
    isVaultApart,
  })

  const formatMoney = (value?: number) => (hideAmount.value ? HIDDEN : moneyText(value, m.currency))

  const a: AssetPageActions = {
    ...dialogs,
    openDress: () => show('skins'),
    formatMoney,
    // Splits the text that `formatMoney` gives, so hidden amounts stay hidden in their parts too.
    splitMoneyParts: (value) => splitMoneyText(formatMoney(value)),
    handlePullRefresh(done) {
      void loadData()
      void door.vault.refreshVaultSummary()
      // Neither load is awaited: the pull ends at once, and newer figures appear when they arrive.
      done(navigator.onLine ? '已读取本地快照，后台更新' : '已读取本地资产快照')
    },
    toggleHideAmount: () => (hideAmount.value = !hideAmount.value),
    toggleIncludeReceivables: toggle,
    handleVaultCardClick: door.open,
    // It begins with the passkey in any case.
    triggerQuickBioUnlock: door.open,
    handleToggleIncludeInNetAsset: door.toggleInclusion,
  }

  return { m, a, door, loadData }
}
