/*
 * Puts the cockpit's report together from a few sums that are read once and used several times.
 * readScope settles books and currency; the sums by hour give the totals of the asked range and
 * the chart of hours, the sums by day give this month and the charts of months and days. While the
 * figures are locked, the report ends after the guarded metrics. The reading is sliced, and yield*
 * passes each pause on to whoever runs the generator.
 */
import type { SlicedWork } from '@/base/slices'
import { formatLocalDate } from '@/ledger/calendar'
import { addDays, monthOf } from '@/ledger/dates'
import { percentOf } from '@/ledger/exact-amounts'
import { currencyExponent } from '@/ledger/money'
import type { CockpitQuestion, CockpitReport } from '@/protocol/console/cockpit'
import { daysOf } from '../../accounting/record-sums'
import type { Database } from '../../database/database'
import type { Days } from '../../journal/months'
import { countUsers } from '../../people/users'
import { guardFigures } from '../../requests/masks'
import { chartDays, chartHours, chartMonths } from './charts'
import { readEvents } from './events'
import { coverageStatus, figuresOf, savingsRateOf } from './figures'
import { addUp, countOf, sumFlows } from './flows'
import { PERIODS } from './periods'
import { readScope } from './scope'
import { readSpending } from './spending'

/** From here on a record is a large one, in the main unit of its currency. */
const LARGE = 1_000
const DAYS_TOLD = 365

/** Where the money of all books went, or of one of them, in one currency. */
export function* readCockpit(
  database: Database,
  question: CockpitQuestion,
  isUnlocked: boolean,
): SlicedWork<CockpitReport> {
  const { all, books, currency, currencies } = readScope(database, question)
  // Sums are in minor units: 1000 becomes 100000 in CNY and stays 1000 in JPY.
  const large = LARGE * 10 ** currencyExponent(currency)
  const today = formatLocalDate()
  const days = PERIODS[question.time_range](today)
  const thisMonth = daysOf(monthOf(today))
  // Today is one of the 365 days, hence the 1. The end is the last day of the month, so entries
  // dated later this month are read as well.
  const lastYear = { first: addDays(today, 1 - DAYS_TOLD), last: thisMonth.last }

  const byHour = yield* sumFlows(database, books, { days, by: ['hour'] })
  const byDay = yield* sumFlows(database, books, { days: lastYear, by: ['day'] })
  // The month is cut at today because its average is divided by the days gone by; byDay reaches
  // further.
  const flows = {
    period: addUp(byHour),
    thisMonth: addUp(byDay.filter(({ day }) => day >= thisMonth.first && day <= today)),
    large: addUp(yield* sumFlows(database, books, { days, atLeast: large })),
  }

  const figures = figuresOf(flows, today, currency)
  // Looks at books of every currency, not only those added up, to match all.length in the ratio
  // below.
  const active_books = all.filter(({ id }) => hasRecords(database, id, days)).length
  const report = {
    report_currency: currency,
    available_currencies: currencies,
    metrics: {
      is_masked: !isUnlocked,
      ...guardFigures(figures, isUnlocked),
      total_transactions: countOf(flows.period),
      active_books,
      total_books: all.length,
      total_users: question.book_id ? all[0]!.member_count : countUsers(database),
      db_size_kb: readSize(database),
    },
  }
  // Stops before categories, accounts and single events are read at all.
  if (!isUnlocked) return report

  const { coverage_ratio, daily_expense_avg, high_value_tx_count } = figures
  return {
    ...report,
    liquidity_health: {
      coverage_status: coverageStatus(coverage_ratio),
      coverage_ratio,
      savings_rate: savingsRateOf(flows.period),
      daily_expense_avg,
      active_books_ratio: percentOf(BigInt(active_books), BigInt(all.length)),
      high_value_tx_count,
    },
    monthly_trend: chartMonths(byDay, today, currency),
    heatmap_365: chartDays(byDay, today, currency),
    hourly_distribution: chartHours(byHour, currency),
    ...(yield* readSpending(database, books, days, currency)),
    recent_events: yield* readEvents(database, books, large),
  }
}

const hasRecords = (database: Database, bookId: string, { first, last }: Days) =>
  Boolean(
    database.get(
      `SELECT 1 FROM live WHERE book_id = ? AND entity_type = 'transaction' AND trans_date BETWEEN ? AND ? LIMIT 1`,
      bookId,
      first,
      last,
    ),
  )

/**
 * page_count times page_size is in bytes; the integer division drops a broken kilobyte.
 */
const readSize = (database: Database) =>
  database.get<{ kb: number }>(
    'SELECT page_count * page_size / 1024 AS kb FROM pragma_page_count, pragma_page_size',
  )!.kb
