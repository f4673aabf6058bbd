import type { Posting } from '../checkpoint'
import { monthName } from '../date-names'
import { monthOf, monthText } from '../dates'
import type { AssetChart } from './asset-chart'
import { sumAccounts, type Counting, type GroupedAccount } from './asset-totals'

/** What the records of each month added to each account, in minor units. */
export type AssetHistory = ReadonlyMap<string, ReadonlyMap<string, number>>

export function readHistory(postings: Posting[], former: AssetHistory = new Map()): AssetHistory {
  const months = new Map([...former].map(([month, added]) => [month, new Map(added)]))
  for (const { trans_date, posting_effects } of postings) {
    const month = monthOf(trans_date)
    const added = months.get(month) ?? new Map<string, number>()
    months.set(month, added)
    for (const id of Object.keys(posting_effects)) {
      added.set(id, (added.get(id) ?? 0) + Number(posting_effects[id]))
    }
  }
  return months
}

/**
 * What there was at the end of each month of the year, from the first month with records until now. The present month
 * has all that is booked, also for days to come.
 */
export function drawTrend(
  accounts: GroupedAccount[],
  history: AssetHistory,
  counting: Counting,
  { year, thisMonth, minorUnits }: { year: number; thisMonth: string; minorUnits: number },
): AssetChart['trend'] {
  const booked = [...history.keys()].sort()
  const hasRecords = (month: string) => booked.length > 0 && month >= booked[0]!

  function atEndOf(month: string, account: GroupedAccount): GroupedAccount {
    if (month === thisMonth) return account
    const additions = booked.filter((earlier) => earlier <= month).map((earlier) => history.get(earlier)!)
    const minor = additions.reduce(
      (balance, added) => balance + (added.get(account.id) ?? 0),
      Number(account.initial_balance_minor ?? 0),
    )
    return { ...account, current_balance: minor / minorUnits }
  }

  return monthsOf(year)
    .filter((month) => month === thisMonth || (month < thisMonth && hasRecords(month)))
    .map((month) => ({
      date_label: monthName(month),
      amount: sumAccounts(
        accounts.map((account) => atEndOf(month, account)),
        counting,
      ),
    }))
}

const monthsOf = (year: number) => Array.from({ length: 12 }, (_, index) => monthText(year, index + 1))
