import type { CheckpointAccount } from '../checkpoint'
import { showExact, sumExact } from '../exact-amounts'

export type ProjectedAccount = CheckpointAccount & {
  current_balance: number
  /** The exact balance as a whole number in text. */
  current_balance_minor: string
}

export interface AssetGroup {
  group_type: string
  group_name: string
  items: ProjectedAccount[]
  total_balance: number
}

export interface AssetSummary {
  net_asset: number
  total_asset: number
  total_debt: number
  groups: AssetGroup[]
}

/** In the order in which they are listed, each with its colour in charts. */
export const ASSET_GROUPS: Record<string, { name: string; color: string }> = {
  DEBIT: { name: '银行卡', color: '#0EA5E9' },
  VIRTUAL: { name: '虚拟账户', color: '#10B981' },
  RECEIVABLE: { name: '债权', color: '#F59E0B' },
  CUSTOM: { name: '自定义资产', color: '#8B5CF6' },
  CREDIT: { name: '信用卡与负债', color: '#F43F5E' },
  CASH: { name: '现金', color: '#64748B' },
}

/** What the family owns and owes. A card paid too much is an asset, whatever group it stands in. */
export function summarizeAssets(accounts: ProjectedAccount[], currency: string): AssetSummary {
  const own = accounts.filter((account) => !account.is_system)
  const balances = own.map(balanceOf)
  const assets = sumExact(balances.filter((balance) => balance >= 0n))
  const debts = -sumExact(balances.filter((balance) => balance < 0n))
  return {
    net_asset: showExact(assets - debts, currency),
    total_asset: showExact(assets, currency),
    total_debt: showExact(debts, currency),
    groups: Object.entries(ASSET_GROUPS).flatMap(([group_type, { name: group_name }]) => {
      const items = own.filter((account) => groupOf(account) === group_type)
      if (!items.length) return []
      return {
        group_type,
        group_name,
        items,
        total_balance: showExact(sumExact(items.map(balanceOf)), currency),
      }
    }),
  }
}

function groupOf({ group_type = 'DEBIT' }: ProjectedAccount): string {
  if (group_type === 'PAYABLE') return 'CREDIT'
  return Object.hasOwn(ASSET_GROUPS, group_type) ? group_type : 'CUSTOM'
}

const balanceOf = (account: ProjectedAccount) => BigInt(account.current_balance_minor)
