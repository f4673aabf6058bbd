import { drawShares, type AssetChart } from '@/ledger/assets/asset-chart'
import { drawTrend, readHistory } from '@/ledger/assets/asset-history'
import { summarizeAssets, type ProjectedAccount } from '@/ledger/assets/asset-summary'
import { accountsOf } from '@/ledger/assets/asset-totals'
import { monthOf, readMonth } from '@/ledger/dates'
import { currencyExponent } from '@/ledger/money'
import { postingEffects, type Countable } from '../accounting/rules'

/** Those of a month that count alike, added up. */
export type MonthSum = Countable & { month: string }

/** What the family owns: month by month of this year, and how it is spread. Debts are no part of it. */
export function buildAssetChart(
  accounts: ProjectedAccount[],
  records: MonthSum[],
  today: string,
  currency: string,
): AssetChart {
  const own = accountsOf(summarizeAssets(accounts, currency))
  const counting = { side: 'asset' as const, withReceivables: true }
  const history = readHistory(
    records.map((record) => ({ trans_date: record.month, posting_effects: postingEffects(record) })),
  )
  const time = {
    year: readMonth(today).year,
    thisMonth: monthOf(today),
    minorUnits: 10 ** currencyExponent(currency),
  }
  return { ...drawShares(own, counting), trend: drawTrend(own, history, counting, time) }
}
