import { roundDivide } from '@/ledger/cents'
import { fullMonthName } from '@/ledger/date-names'
import { dayIn, monthOf } from '@/ledger/dates'
import { sumExact } from '@/ledger/exact-amounts'
import type { SpendingInsights } from '@/protocol/insights'
import { shownAmount } from '../accounting/amounts'
import { daysOf, sumRecords } from '../accounting/record-sums'
import { countDays, monthPeriod, type Period } from '../accounting/period'
import { latestMonth } from '../assistant/figures/report-month'
import type { Membership } from '../requests/membership'
import { listEndedMonths } from '../budgets/proposal'
import type { Database } from '../database/database'
import { readFigures } from './figures'
import { noteFigures } from './notes'

const MONTHS_BACK = 3

/** What a day of this month costs, and where the month will probably end. */
export function readInsights(database: Database, book: Membership, today: string): SpendingInsights {
  const month = monthPeriod(monthOf(today))
  const soFar = { ...month, last: today, name: '本月' }
  const figures = readFigures(database, book, soFar)
  if (!figures) return readLatestMonth(database, book, today)

  const { expense } = figures
  const rest = usualRest(database, book, today)
  const projected = rest === undefined ? averageOf(expense * BigInt(countDays(month)), soFar) : expense + rest
  return {
    spending_velocity_daily: shownAmount(averageOf(expense, soFar), book.currency),
    projected_month_total: shownAmount(projected, book.currency),
    items: noteFigures(database, book, soFar, figures),
  }
}

/** How the last month went that has records, as long as this one has none. */
function readLatestMonth(database: Database, book: Membership, today: string): SpendingInsights {
  const latest = latestMonth({ database, book }, today)
  if (!latest) return { items: [] }
  const month = monthPeriod(latest)
  const figures = readFigures(database, book, month)!
  return {
    spending_velocity_daily: shownAmount(averageOf(figures.expense, month), book.currency),
    projected_month_total: shownAmount(figures.expense, book.currency),
    is_fallback: true,
    fallback_note: `本月还没有记录，这里是${fullMonthName(latest)}的收支`,
    items: noteFigures(database, book, month, figures),
  }
}

const averageOf = (amount: bigint, days: Period) => roundDivide(amount, 1n, BigInt(countDays(days)))

/** What the days that are left of the month have cost on average in the last months, if the book knows these days of any. */
function usualRest(database: Database, book: Membership, today: string): bigint | undefined {
  const [day, lastDay] = [today, dayIn(monthOf(today), 31)].map((date) => date.slice(8)) as [string, string]
  const costs: bigint[] = []
  for (const month of listEndedMonths(database, book.id, Number(day)).slice(-MONTHS_BACK)) {
    const days = sumRecords(database, { book: book.id, days: daysOf(month), type: 'EXPENSE', by: ['day'] })
    const left = days.filter(({ day: date }) => date.slice(8) > day && date.slice(8) <= lastDay)
    // Whoever recorded nothing for a whole month was away from the book, not from the shops.
    if (days.length) costs.push(sumExact(left.map(({ amount_minor }) => amount_minor)))
  }
  return costs.length ? roundDivide(sumExact(costs), 1n, BigInt(costs.length)) : undefined
}
