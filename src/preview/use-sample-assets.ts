/*
 * Feeds the asset page with invented accounts, so that a skin can be seen on it without real data.
 * The model and the actions share three refs: switching one changes the amounts, the net worth or
 * the chart at once. Actions that would lead away from the page call `explain` instead.
 */
import { computed, reactive, ref, type Ref } from 'vue'
import type { AssetPageActions, AssetPageModel } from '@/assets/asset-page'
import { drawShares } from '@/ledger/assets/asset-chart'
import type { AssetGroup } from '@/ledger/assets/asset-summary'
import { accountsOf, debtRatio, type AssetSide } from '@/ledger/assets/asset-totals'
import { moneyText, splitMoneyText } from '@/ledger/money-text'
import type { SkinTheme } from '@/ledger/skins/catalogue'

const VAULT = 1500

/**
 * The totals in `assetSummary` are written by hand and must follow these balances: 536 + 14500 =
 * 15036 owned, 2680 owed, 12356 net. The minor balance is the same amount times 100, as text: 536
 * becomes '53600'.
 */
const groups: AssetGroup[] = (
  [
    ['CASH', '现金账户', '现金', 'CASH', 536],
    ['DEBIT', '储蓄账户', '银行卡', 'DEBIT_CARD', 14500],
    ['CREDIT', '信用账户', '信用卡', 'CREDIT_CARD', -2680],
  ] as const
).map(([group_type, group_name, name, type, balance]) => ({
  group_type,
  group_name,
  total_balance: balance,
  items: [{ id: type, name, type, current_balance: balance, current_balance_minor: String(balance * 100) }],
}))
const local_projection = {
  seq: 1,
  saved_at: Date.UTC(2026, 10, 3),
  count: groups.length,
  currency: 'CNY',
  changed_postings: [],
}
const assetSummary = { groups, total_asset: 15036, total_debt: 2680, net_asset: 12356, local_projection }

export function useSampleAssets(currentTheme: Ref<SkinTheme>, explain: () => void) {
  const hideAmount = ref(false)
  const includeInNetAsset = ref(false)
  const chartFilter = ref<AssetSide>('asset')

  // With the vault included, 15036 becomes 16536 and 12356 becomes 13856. The debt stays as it is,
  // so the debt ratio is worked out anew from the larger total.
  const withVault = (total: number) => computed(() => total + (includeInNetAsset.value ? VAULT : 0))
  const computedTotalAsset = withVault(assetSummary.total_asset)

  // `reactive` unwraps the refs inside it: the page reads plain values, and a value it writes to
  // `chartFilter` reaches the ref and redraws the chart.
  const m: AssetPageModel = reactive({
    currentTheme,
    subTab: 'assets',
    isOnline: true,
    isBookAwaited: false,
    hideAmount,
    currency: 'CNY',
    assetSummary,
    computedTotalAsset,
    computedTotalDebt: assetSummary.total_debt,
    computedNetAsset: withVault(assetSummary.net_asset),
    debtRatio: computed(() => debtRatio(assetSummary.total_debt, computedTotalAsset.value)),
    includeReceivablesInTotal: true,
    pendingAccounts: [],
    isUnlocked: true,
    isVaultOpening: false,
    includeInNetAsset,
    isBiometricEnabled: false,
    vaultTotalValuation: VAULT,
    isVaultApart: false,
    assetChart: computed(() => drawChart(chartFilter.value)),
    chartFilter,
    currentYear: 2026,
    availableYears: [2025, 2026],
  })

  const formatMoney = (value?: number) => (hideAmount.value ? '****' : moneyText(value))

  const a: AssetPageActions = {
    formatMoney,
    // Splits the text that `formatMoney` has already masked, so hidden amounts stay hidden in
    // parts too.
    splitMoneyParts: (value) => splitMoneyText(formatMoney(value)),
    // There is nothing to fetch, so the pull ends at once.
    handlePullRefresh: (done) => done(),
    toggleHideAmount: () => (hideAmount.value = !hideAmount.value),
    handleToggleIncludeInNetAsset: () => (includeInNetAsset.value = !includeInNetAsset.value),
    toggleIncludeReceivables: explain,
    openAccountDetail: explain,
    openTransfer: explain,
    openCreateAsset: explain,
    openDress: explain,
    handleVaultCardClick: explain,
    triggerQuickBioUnlock: explain,
  }

  return { m, a }
}

/**
 * Draws from the accounts alone, so the vault does not count here even when it is included above.
 * The last point of the trend takes its amount from the shares, the one before it is invented.
 */
function drawChart(side: AssetSide) {
  const shares = drawShares(accountsOf(assetSummary), { side, withReceivables: true })
  const trend = [
    { date_label: '10月', amount: 6000 },
    { date_label: '11月', amount: shares.total_asset! },
  ]
  return { ...shares, trend }
}
