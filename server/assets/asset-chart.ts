import { summarizeAssets, type ProjectedAccount } from '@/ledger/projection/asset-summary'
import { percentOf, showExact, sumExact } from '../accounting/amounts'
import type { MonthSum } from '../accounting/record-sums'
import { balancesOf } from '../accounting/rules'

const GROUP_COLORS: Record<string, string> = {
  DEBIT: '#0EA5E9',
  VIRTUAL: '#10B981',
  RECEIVABLE: '#F59E0B',
  CUSTOM: '#8B5CF6',
  CREDIT: '#F43F5E',
  CASH: '#64748B',
}

/** What the family owns: at the end of each month of this year, and how it is spread. Debts are no part of it. */
export function buildAssetChart(
  accounts: ProjectedAccount[],
  records: MonthSum[],
  today: string,
  currency: string,
) {
  const { groups, total_asset } = summarizeAssets(accounts, currency)
  const own = groups.flatMap(({ items }) => items)
  const total = assetsOf(own.map(balanceOf))
  const monthEnds = monthsUntil(today).map((month) => {
    const booked = records.filter((record) => record.month <= month)
    return { month, assets: assetsOf([...balancesOf(own, booked).values()]) }
  })
  return {
    total_asset,
    trend: monthEnds.map(({ month, assets }) => ({
      date_label: `${Number(month.slice(5))}月`,
      amount: showExact(assets, currency),
    })),
    distribution: groups
      .map(({ group_type, group_name, items }) => ({
        name: group_name,
        percentage: percentOf(assetsOf(items.map(balanceOf)), total),
        color: GROUP_COLORS[group_type],
      }))
      .filter(({ percentage }) => percentage > 0),
    ranking: own
      .filter((account) => balanceOf(account) > 0n)
      .sort((a, b) => b.current_balance - a.current_balance)
      .map((account) => ({
        name: account.name,
        sub_title: account.sub_title,
        amount: account.current_balance,
        percentage: percentOf(balanceOf(account), total),
      })),
  }
}

function monthsUntil(today: string): string[] {
  const [year, month] = today.split('-')
  return Array.from({ length: Number(month) }, (_, index) => `${year}-${String(index + 1).padStart(2, '0')}`)
}

const balanceOf = ({ current_balance_minor }: ProjectedAccount) => BigInt(current_balance_minor)

const assetsOf = (balances: bigint[]) => sumExact(balances.filter((balance) => balance > 0n))
