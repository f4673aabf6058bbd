import { percentOf, sumExact } from '../exact-amounts'
import { toTenThousandths } from '../money'
import { ASSET_GROUPS } from './asset-summary'
import { countAccount, sumAccounts, type Counting, type GroupedAccount } from './asset-totals'

export interface AssetChart {
  total_asset?: number
  trend: { date_label: string; amount: number }[]
  distribution: { name: string; percentage: number; color: string }[]
  ranking: RankedAccount[]
}

interface RankedAccount {
  name: string
  type?: string
  sub_title?: string | null
  amount: number
  /** A debt among assets has none. */
  percentage?: number
}

/** How the assets or debts are spread over groups and accounts. What is left after all debts is shared by the assets. */
export function drawShares(accounts: GroupedAccount[], counting: Counting): Omit<AssetChart, 'trend'> {
  const counted = accounts
    .map((account) => ({ ...account, amount: countAccount(account, counting) }))
    .filter(({ amount }) => amount)
    .sort((a, b) => Math.abs(b.amount) - Math.abs(a.amount))
  const shared = counted.filter(({ amount }) => amount > 0)
  const whole = sizeOf(shared)
  const percentageOf = (part: typeof counted) => percentOf(sizeOf(part), whole)

  return {
    total_asset: sumAccounts(accounts, counting),
    distribution: Object.entries(ASSET_GROUPS).flatMap(([group, { color }]) => {
      const part = shared.filter(({ group_type }) => group_type === group)
      return part.length ? { name: part[0]!.group_name, percentage: percentageOf(part), color } : []
    }),
    ranking: counted.map((account) => {
      const { name, type, sub_title, amount } = account
      return { name, type, sub_title, amount, percentage: amount > 0 ? percentageOf([account]) : undefined }
    }),
  }
}

const sizeOf = (part: { amount: number }[]) => sumExact(part.map(toTenThousandths))
