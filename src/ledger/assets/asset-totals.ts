import { tenThousandthsToNumber, toTenThousandths } from '../money'
import type { AssetSummary, ProjectedAccount } from './asset-summary'

/** What the family owns, what it owes, or the one less the other. */
export type AssetSide = 'asset' | 'debt' | 'net'

export interface Counting {
  side: AssetSide
  /** Whether money lent to others counts as owned. */
  withReceivables: boolean
}

/** An account with the group that it is shown in. */
export type GroupedAccount = ProjectedAccount & { group_type: string; group_name: string }

const HIGHEST_RATIO = 999

export function accountsOf(assets?: AssetSummary): GroupedAccount[] {
  const groups = assets?.groups ?? []
  return groups.flatMap(({ items, group_type, group_name }) =>
    items.map((account) => ({ ...account, group_type, group_name })),
  )
}

export function sumAccounts(accounts: GroupedAccount[], counting: Counting): number {
  const amounts = accounts.map((account) => toTenThousandths({ amount: countAccount(account, counting) }))
  return tenThousandthsToNumber(amounts.reduce((total, amount) => total + amount, 0n))
}

/** What the account adds to that side. A card paid too much is owned, an overdrawn one owed. */
export function countAccount({ group_type, current_balance }: GroupedAccount, counting: Counting): number {
  const { side, withReceivables } = counting
  if (current_balance < 0) return { asset: 0, debt: -current_balance, net: current_balance }[side]
  return side === 'debt' || (group_type === 'RECEIVABLE' && !withReceivables) ? 0 : current_balance
}

/** Debts in percent of the assets, with one digit. */
export function debtRatio(debts: number, assets: number): string {
  const ratio = assets > 0 ? Math.round((debts / assets) * 1000) / 10 : 0
  return Math.min(ratio, HIGHEST_RATIO).toFixed(1)
}
