/*
 * Builds the analytics report from one set of sums, grouped by time and category. The same sums
 * are added up again in two ways: by point for the trend and the average, by category for the
 * ranking. Amounts stay bigint in minor units until `shown` turns them into the book's currency at
 * the very end, so rounding never feeds into another sum.
 */
import type { AnalyticsReport } from '@/ledger/analytics-report'
import { roundDivide } from '@/ledger/cents'
import { percentOf, sumExact } from '@/ledger/exact-amounts'
import type { CategoryRow } from '@/ledger/types'
import { shownAmount } from '../accounting/amounts'
import { sumInTurns, type RecordSum } from '../accounting/record-sums'
import type { Membership } from '../requests/membership'
import { openJournal } from '../journal/journal'
import type { Database } from '../database/database'
import { pointsOf, type ChartPeriod } from './period'

type Sum = RecordSum<ChartPeriod['unit'] | 'category_id'>

/** How what was spent or earned in a period is spread over its categories and its days. */
export async function readReport(
  database: Database,
  book: Membership,
  type: CategoryRow['type'],
  period: ChartPeriod,
  today: string,
): Promise<AnalyticsReport> {
  const question = { book: book.id, days: period, type, by: [period.unit, 'category_id'] as const }
  const sums = await sumInTurns(database, question)
  const total = sumExact(sums.map(({ amount_minor }) => amount_minor))
  const points = pointsOf(period)
  const amounts = sumBy(sums, (sum) => pointOf(sum, period))
  // What is dated ahead is no part of the average yet.
  const begun = points.filter(({ full_date }) => full_date.slice(0, 10) <= today)
  const soFar = sumExact(begun.map(({ full_date }) => amounts.get(full_date) ?? 0n))
  // Records without a category gather under ''. Only the sign of the difference matters to the
  // sort, so turning it into a number does no harm.
  const shares = [...sumBy(sums, ({ category_id }) => category_id ?? '')].sort(([, a], [, b]) =>
    Number(b - a),
  )
  const shown = (minor: bigint) => shownAmount(minor, book.currency)
  const journal = openJournal(database, book)
  return {
    total_amount: shown(total),
    avg_amount: shown(roundDivide(soFar, 1n, BigInt(begun.length || 1))),
    ranking: shares.map(([category_id, amount]) => {
      // One that was deleted keeps the name that it had.
      const category = journal.find('category', category_id)?.row
      return {
        category_id,
        category_name: category?.name ?? '未分类',
        icon_key: category?.icon_key ?? 'other',
        total_amount: shown(amount),
        percentage: percentOf(amount, total),
      }
    }),
    trend: points.map((point) => ({ ...point, amount: shown(amounts.get(point.full_date) ?? 0n) })),
  }
}

/**
 * Gives the key under which a sum meets its point, so it must match `full_date` exactly, as in
 * '2026-05-03 08:00'. Sums without an hour go to 00:00.
 */
function pointOf(sum: Sum, { first, unit }: ChartPeriod): string {
  return unit === 'hour' ? `${first} ${sum.hour ?? '00'}:00` : sum[unit]
}

function sumBy(sums: Sum[], keyOf: (sum: Sum) => string): Map<string, bigint> {
  const amounts = new Map<string, bigint>()
  for (const sum of sums) amounts.set(keyOf(sum), (amounts.get(keyOf(sum)) ?? 0n) + sum.amount_minor)
  return amounts
}
