/*
 * Turns projected accounts into net worth, assets, debts and groups for display. Balances are read
 * from their exact text and added as BigInt, and only finished sums go through showExact, so no
 * rounding builds up on the way.
 */
import type { CheckpointAccount } from '../checkpoint'
import { showExact } from '../exact-amounts'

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

/**
 * The order of the keys is the order in which the groups are listed.
 */
const GROUP_NAMES: Record<string, string> = {
  DEBIT: '银行卡',
  VIRTUAL: '虚拟账户',
  RECEIVABLE: '债权',
  CUSTOM: '自定义资产',
  CREDIT: '信用卡与负债',
  CASH: '现金',
}

/** What the family owns and owes. A card paid too much is an asset, whatever group it stands in. */
export function summarizeAssets(accounts: ProjectedAccount[], currency: string): AssetSummary {
  const own = accounts.filter((account) => !account.is_system)
  const balances = own.map(balanceOf)
  const assets = sum(balances.filter((balance) => balance >= 0n))
  // Negated, so debts are a positive figure, whereas a group's total keeps its sign: a card at
  // -299 gives a total_debt of 299 and a group total of -299.
  const debts = -sum(balances.filter((balance) => balance < 0n))
  return {
    net_asset: showExact(assets - debts, currency),
    total_asset: showExact(assets, currency),
    total_debt: showExact(debts, currency),
    groups: Object.entries(GROUP_NAMES).flatMap(([group_type, group_name]) => {
      const items = own.filter((account) => groupOf(account) === group_type)
      if (!items.length) return []
      return { group_type, group_name, items, total_balance: showExact(sum(items.map(balanceOf)), currency) }
    }),
  }
}

function groupOf({ group_type = 'DEBIT' }: ProjectedAccount): string {
  if (group_type === 'PAYABLE') return 'CREDIT'
  // A group without a name here falls under CUSTOM, so that its accounts still appear in the list.
  // Own keys only, or a value such as constructor would pass as a group.
  return Object.hasOwn(GROUP_NAMES, group_type) ? group_type : 'CUSTOM'
}

const balanceOf = (account: ProjectedAccount) => BigInt(account.current_balance_minor)

const sum = (amounts: bigint[]) => amounts.reduce((total, amount) => total + amount, 0n)
