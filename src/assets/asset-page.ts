import type { AccountRow } from '@/ledger/types'
import type { AssetChart } from '@/ledger/assets/asset-chart'
import type { AssetsView } from '@/link/assets/asset-views'
import type { SkinTheme } from '@/ui/skins/skins'
import type { PullDone } from '@/ui/list/use-pull'
import type { AssetSide } from '@/ledger/assets/asset-totals'

/** Everything that the asset page shows. The page itself changes `subTab`, `chartFilter` and `currentYear`. */
export interface AssetPageModel {
  currentTheme: SkinTheme
  subTab: 'assets' | 'chart'
  isOnline: boolean
  hideAmount: boolean
  /** The code of the book's currency. */
  currency: string
  assetSummary?: AssetsView
  computedTotalAsset: number
  computedTotalDebt: number
  computedNetAsset: number
  /** In percent, with one digit. */
  debtRatio: string
  includeReceivablesInTotal: boolean
  /** Accounts that the server doesn't know yet. */
  pendingAccounts: Pick<AccountRow, 'id' | 'name'>[]
  assetChart?: AssetChart
  chartFilter: AssetSide
  currentYear: number
  /** The years that the chart can show; without any, it shows what the server sent last. */
  availableYears: number[]
}

export interface AssetPageActions {
  /** The amount as text, or asterisks while amounts are hidden. */
  formatMoney(value?: number): string
  splitMoneyParts(value?: number): { integer: string; decimal: string }
  handlePullRefresh(done: PullDone): void
  toggleHideAmount(): void
  toggleIncludeReceivables(): void
  openAccountDetail(account: Pick<AccountRow, 'id'>): void
  openTransfer(): void
  openCreateAsset(): void
}
