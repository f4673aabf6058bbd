import { forecastSpending } from '@/ledger/budgets/forecast'
import { readBudgetPeriod } from '@/ledger/budgets/period'
import { roundDivide } from '@/ledger/cents'
import { fullMonthName } from '@/ledger/date-names'
import { monthOf, readMonth } from '@/ledger/dates'
import type { SpendingInsights } from '@/protocol/insights'
import { shownAmount } from '../accounting/amounts'
import { countDays, monthPeriod, type Period } from '../accounting/period'
import { latestMonth } from '../assistant/figures/report-month'
import type { Membership } from '../requests/membership'
import { spendingOf } from '../budgets/summary'
import type { Database } from '../database/database'
import { readFigures } from './figures'
import { noteFigures } from './notes'

/** What a day of this month costs, and where the month will probably end. */
export function readInsights(database: Database, book: Membership, today: string): SpendingInsights {
  const soFar = { first: `${monthOf(today)}-01`, last: today, name: '本月至今' }
  const figures = readFigures(database, book, soFar)
  if (!figures) return readLatestMonth(database, book, today)

  const { expense } = figures
  const { year, month } = readMonth(today)
  const period = readBudgetPeriod('MONTH', year, month, new Date(today))
  const { total, usual } = forecastSpending(period, spendingOf(database, book.id))
  return {
    spending_velocity_daily: shownAmount(averageOf(expense, soFar), book.currency),
    projected_month_total: shownAmount(total, book.currency),
    ...(usual && { usual_month_total: shownAmount(usual, book.currency) }),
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
