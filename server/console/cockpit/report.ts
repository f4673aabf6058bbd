import type { SlicedWork } from '@/base/slices'
import { formatLocalDate } from '@/ledger/calendar'
import { roundDivide } from '@/ledger/cents'
import { addDays, monthOf } from '@/ledger/dates'
import { percentOf } from '@/ledger/exact-amounts'
import { currencyExponent } from '@/ledger/money'
import type { CockpitQuestion, CockpitReport } from '@/protocol/console/cockpit'
import { shownAmount } from '../../accounting/amounts'
import { daysOf } from '../../accounting/record-sums'
import type { Database } from '../../database/database'
import type { Days } from '../../journal/months'
import { guardFigure } from '../../requests/masks'
import { chartDays, chartHours, chartMonths, savingsRateOf } from './charts'
import { readEvents } from './events'
import { addUp, balanceOf, countOf, sumFlows, type Flow } from './flows'
import { PERIODS } from './periods'
import { readScope } from './scope'
import { readSpending } from './spending'

/** What counts as a large record, in the main unit of its currency. */
const LARGE = 1_000
const DAYS_TOLD = 365

/** Where the money of all books went, or of one of them, in one currency. */
export function* readCockpit(
  database: Database,
  question: CockpitQuestion,
  isUnlocked: boolean,
): SlicedWork<CockpitReport> {
  const { all, books, currency, currencies } = readScope(database, question)
  const today = formatLocalDate()
  const days = PERIODS[question.time_range](today)
  const lastYear = { first: addDays(today, 1 - DAYS_TOLD), last: daysOf(monthOf(today)).last }
  const large = LARGE * 10 ** currencyExponent(currency)

  const hours = yield* sumFlows(database, books, { days, by: ['hour'] })
  const year = yield* sumFlows(database, books, { days: lastYear, by: ['day'] })
  const largeOnes = yield* sumFlows(database, books, { days, atLeast: large })

  const shown = (minor: bigint) => shownAmount(minor, currency)
  const guarded = (figure: number) => guardFigure(figure, isUnlocked)
  const flow = addUp(hours)
  const thisMonth = addUp(year.filter(({ day }) => day >= daysOf(monthOf(today)).first && day <= today))
  const active_books = all.filter(({ id }) => hasRecords(database, id, days)).length
  const coverage_ratio = coverageOf(flow)
  const daily_expense_avg = shown(roundDivide(thisMonth.expense, 1n, BigInt(today.slice(8))))
  const high_value_tx_count = countOf(addUp(largeOnes))

  const report = {
    report_currency: currency,
    available_currencies: currencies,
    metrics: {
      is_masked: !isUnlocked,
      net_pool: guarded(shown(balanceOf(flow))),
      coverage_ratio: guarded(coverage_ratio),
      total_turnover: guarded(shown(flow.income + flow.expense)),
      total_income: guarded(shown(flow.income)),
      total_expense: guarded(shown(flow.expense)),
      atv: guarded(shown(roundDivide(flow.expense, 1n, BigInt(flow.expenses || 1)))),
      daily_expense_avg: guarded(daily_expense_avg),
      high_value_tx_count: guarded(high_value_tx_count),
      total_transactions: countOf(flow),
      active_books,
      total_books: all.length,
      total_users: question.book_id ? all[0]!.member_count : countUsers(database),
      db_size_kb: readSize(database),
    },
  }
  if (!isUnlocked) return report

  return {
    ...report,
    liquidity_health: {
      coverage_status: coverage_ratio >= 1.5 ? 'HEALTHY' : coverage_ratio >= 1 ? 'ADEQUATE' : 'DEFICIT',
      coverage_ratio,
      savings_rate: savingsRateOf(flow),
      daily_expense_avg,
      active_books_ratio: percentOf(BigInt(active_books), BigInt(all.length)),
      high_value_tx_count,
    },
    monthly_trend: chartMonths(year, today, currency),
    heatmap_365: chartDays(year, today, currency),
    hourly_distribution: chartHours(hours, currency),
    ...(yield* readSpending(database, books, days, currency)),
    recent_events: yield* readEvents(database, books, large),
  }
}

/** Income by expense. It is cut off, not rounded: what is not covered must not look as if it were. */
const coverageOf = ({ income, expense }: Flow) => (expense ? Number((income * 100n) / expense) / 100 : 1)

const hasRecords = (database: Database, bookId: string, { first, last }: Days) =>
  Boolean(
    database.get(
      `SELECT 1 FROM live WHERE book_id = ? AND entity_type = 'transaction' AND trans_date BETWEEN ? AND ? LIMIT 1`,
      bookId,
      first,
      last,
    ),
  )

const countUsers = (database: Database) =>
  database.get<{ count: number }>('SELECT count(*) AS count FROM users')!.count

const readSize = (database: Database) =>
  database.get<{ kb: number }>(
    'SELECT page_count * page_size / 1024 AS kb FROM pragma_page_count, pragma_page_size',
  )!.kb
