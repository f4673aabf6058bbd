import { roundDivide } from '@/ledger/cents'
import { fullMonthName } from '@/ledger/date-names'
import { dayIn, monthOf } from '@/ledger/dates'
import { sumExact } from '@/ledger/exact-amounts'
import type { SpendingInsights } from '@/protocol/insights'
import { shownAmount } from '../accounting/amounts'
import { countDays, monthPeriod, type Period } from '../assistant/figures/period'
import { isEmpty, latestMonth } from '../assistant/figures/report-month'
import { sumUp } from '../assistant/figures/summary'
import type { Membership } from '../books/books'
import { listEndedMonths } from '../budgets/proposal'
import type { Database } from '../database/database'
import { noteFigures } from './notes'

const MONTHS_BACK = 3

/** What a day of this month costs, and where the month will probably end. */
export async function readInsights(
  database: Database,
  book: Membership,
  today: string,
): Promise<SpendingInsights> {
  const month = monthPeriod(monthOf(today))
  const soFar = { ...month, last: today, name: '本月' }
  const summary = await sumUp(database, book, soFar)
  if (isEmpty(summary)) return readLatestMonth(database, book, today)

  const { amount } = summary.EXPENSE
  const rest = await usualRest(database, book, today)
  const projected = rest === undefined ? averageOf(amount * BigInt(countDays(month)), soFar) : amount + rest
  return {
    spending_velocity_daily: shownAmount(averageOf(amount, soFar), book.currency),
    projected_month_total: shownAmount(projected, book.currency),
    items: await noteFigures(database, book, soFar, summary),
  }
}

/** How the last month went that has records, as long as this one has none. */
async function readLatestMonth(
  database: Database,
  book: Membership,
  today: string,
): Promise<SpendingInsights> {
  const latest = latestMonth({ database, book }, today)
  if (!latest) return { items: [] }
  const month = monthPeriod(latest)
  const summary = await sumUp(database, book, month)
  const { amount } = summary.EXPENSE
  return {
    spending_velocity_daily: shownAmount(averageOf(amount, month), book.currency),
    projected_month_total: shownAmount(amount, book.currency),
    is_fallback: true,
    fallback_note: `本月还没有记录，这里是${fullMonthName(latest)}的收支`,
    items: await noteFigures(database, book, month, summary),
  }
}

const averageOf = (amount: bigint, days: Period) => roundDivide(amount, 1n, BigInt(countDays(days)))

/** What the days that are left of the month have cost on average in the last months, if the book knows these days of any. */
async function usualRest(database: Database, book: Membership, today: string): Promise<bigint | undefined> {
  const [day, lastDay] = [today, dayIn(monthOf(today), 31)].map((date) => date.slice(8)) as [string, string]
  const costs: bigint[] = []
  for (const month of listEndedMonths(database, book.id, Number(day)).slice(-MONTHS_BACK)) {
    const { EXPENSE } = await sumUp(database, book, monthPeriod(month))
    const isLeft = (date: string) => date.slice(8) > day && date.slice(8) <= lastDay
    // Whoever recorded nothing for a whole month was away from the book, not from the shops.
    if (EXPENSE.count) {
      costs.push(sumExact([...EXPENSE.days].map(([date, amount]) => (isLeft(date) ? amount : 0n))))
    }
  }
  return costs.length ? roundDivide(sumExact(costs), 1n, BigInt(costs.length)) : undefined
}
