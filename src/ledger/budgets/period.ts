import { Failure } from '@/base/failure'
import { formatLocalDate, twoDigits } from '../calendar'
import { dayIn, daysBetween } from '../dates'

export type BudgetPeriodType = 'MONTH' | 'YEAR'

export interface BudgetPeriod {
  type: BudgetPeriodType
  year: number
  /** Null for a year. */
  month: number | null
  first: string
  last: string
  today: string
  isCurrent: boolean
  totalDays: number
  /** Today included; none of a period to come. */
  elapsedDays: number
}

export function readBudgetPeriod(
  type: BudgetPeriodType,
  year: number,
  month: number,
  moment: Date,
): BudgetPeriod {
  const known = type === 'MONTH' || type === 'YEAR'
  if (!known || !isBetween(year, 1, 9999) || !isBetween(month, 1, 12)) throw new Failure('预算周期无效')

  const isMonth = type === 'MONTH'
  const firstMonth = `${String(year).padStart(4, '0')}-${twoDigits(isMonth ? month : 1)}`
  const first = `${firstMonth}-01`
  const last = isMonth ? dayIn(firstMonth, 31) : `${first.slice(0, 4)}-12-31`
  const today = formatLocalDate(moment)
  return {
    type,
    year,
    month: isMonth ? month : null,
    first,
    last,
    today,
    isCurrent: first <= today && today <= last,
    totalDays: daysBetween(first, last) + 1,
    elapsedDays: Math.max(0, daysBetween(first, today < last ? today : last) + 1),
  }
}

export const isBetween = (value: unknown, least: number, most: number) =>
  Number.isInteger(value) && Number(value) >= least && Number(value) <= most
