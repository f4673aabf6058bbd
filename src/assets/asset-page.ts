import type { AccountRow } from '@/ledger/types'
import type { AssetChart } from '@/ledger/assets/asset-chart'
import type { AssetsView } from '@/link/assets/asset-views'
import type { SkinTheme } from '@/ledger/skins/catalogue'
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
  /** The book is still on its way to this device. */
  isBookAwaited: boolean
  /** Why there are no present figures. */
  obstacle?: string
  computedTotalAsset: number
  computedTotalDebt: number
  computedNetAsset: number
  /** In percent, with one digit. */
  debtRatio: string
  includeReceivablesInTotal: boolean
  /** Accounts that the server doesn't know yet. */
  pendingAccounts: Pick<AccountRow, 'id' | 'name'>[]
  /** The investment vault. */
  isUnlocked: boolean
  /** Somebody has asked for it, and the server has not answered yet. */
  isVaultOpening: boolean
  includeInNetAsset: boolean
  /** A passkey may open it. */
  isBiometricEnabled: boolean
  /** In yuan, and 0 while it is locked. */
  vaultTotalValuation: number
  /** These figures never include the vault: the device has worked them out itself, or they are not in yuan. */
  isVaultApart: boolean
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
  openDress(): void
  handleVaultCardClick(): void
  triggerQuickBioUnlock(): void
  /** Counts the vault in the net worth, or no longer. */
  handleToggleIncludeInNetAsset(): void
}
