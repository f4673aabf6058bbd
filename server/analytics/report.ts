import type { AnalyticsReport } from '@/ledger/analytics-report'
import { monthOf } from '@/ledger/dates'
import { roundDivide } from '@/ledger/cents'
import { percentOf, sumExact } from '@/ledger/exact-amounts'
import type { CategoryRow, TransactionRow } from '@/ledger/types'
import { shownAmount } from '../accounting/amounts'
import { pointsOf, type ChartPeriod } from './period'

interface Share {
  category_id: string
  category_name: string
  icon_key: string
  amount: bigint
}

/** How the records of a period are spread over its categories and its days. They are all income or all expenses. */
export function buildReport(
  records: TransactionRow[],
  categories: CategoryRow[],
  period: ChartPeriod,
  today: string,
  currency: string,
): AnalyticsReport {
  const total = sumExact(records.map(amountOf))
  const points = pointsOf(period)
  const begun = points.filter(({ full_date }) => full_date.slice(0, 10) <= today).length
  const amounts = new Map<string, bigint>()
  for (const record of records) {
    const point = pointOf(record, period)
    amounts.set(point, (amounts.get(point) ?? 0n) + amountOf(record))
  }
  return {
    total_amount: shownAmount(total, currency),
    avg_amount: shownAmount(roundDivide(total, 1n, BigInt(begun || 1)), currency),
    ranking: rankCategories(records, categories).map(({ amount, ...category }) => ({
      ...category,
      total_amount: shownAmount(amount, currency),
      percentage: percentOf(amount, total),
    })),
    trend: points.map((point) => ({
      ...point,
      amount: shownAmount(amounts.get(point.full_date) ?? 0n, currency),
    })),
  }
}

function rankCategories(records: TransactionRow[], categories: CategoryRow[]): Share[] {
  const known = new Map(categories.map((category) => [category.id, category]))
  const shares = new Map<string, Share>()
  for (const record of records) {
    const category_id = record.category_id ?? ''
    const category = known.get(category_id)
    let share = shares.get(category_id)
    if (!share) {
      const category_name = category?.name ?? record.category_name ?? '未分类'
      const icon_key = category?.icon_key ?? record.category_icon ?? 'other'
      shares.set(category_id, (share = { category_id, category_name, icon_key, amount: 0n }))
    }
    share.amount += amountOf(record)
  }
  return [...shares.values()].sort((a, b) => (a.amount < b.amount ? 1 : -1))
}

function pointOf({ trans_date, trans_time }: TransactionRow, { unit }: ChartPeriod): string {
  if (unit === 'hour') return `${trans_date} ${trans_time?.slice(0, 2) || '00'}:00`
  return unit === 'day' ? trans_date : monthOf(trans_date)
}

const amountOf = ({ amount_minor }: TransactionRow) => BigInt(amount_minor!)
