import { monthName } from '@/ledger/date-names'
import type { MonthSummaryRow } from '@/link/records/month-views'

export interface MonthBar {
  year_month: string
  month_label: string
  expense: number
  heightPercent: number
  isCurrent: boolean
}

const MOST_BARS = 6

/**
 * The expenses of a month and the five before it, or of the last six months of a year; of the newest where the period has
 * none. The months come newest first.
 */
export function monthBars(months: MonthSummaryRow[], period: string): MonthBar[] {
  const isWithin = ({ year_month }: MonthSummaryRow) => year_month.startsWith(period)
  const isYear = period.length === 4 && months.some(isWithin)
  const wanted = isYear ? months.filter(isWithin) : months.slice(Math.max(0, months.findIndex(isWithin)))
  const shown = wanted.slice(0, MOST_BARS).reverse()
  const highest = Math.max(1, ...shown.map(({ month_expense }) => month_expense))
  return shown.map(({ year_month, month_expense }) => ({
    year_month,
    month_label: monthName(year_month),
    expense: month_expense,
    heightPercent: Math.round((month_expense / highest) * 100),
    isCurrent: year_month === period,
  }))
}

/** Above a bar there is room for a few digits. */
export const shortAmount = (amount: number) =>
  amount >= 10_000 ? `${(amount / 10_000).toFixed(1)}万` : String(Math.round(amount))
