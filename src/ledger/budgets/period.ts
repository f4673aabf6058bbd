import { Failure } from '@/base/failure'
import { chinaToday, daysInMonth, formatLocalDate, twoDigits } from '../calendar'
import { dayIn } from '../dates'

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
  today: Date,
): BudgetPeriod {
  const known = type === 'MONTH' || type === 'YEAR'
  if (!known || !isBetween(year, 1, 9999) || !isBetween(month, 1, 12)) throw new Failure('预算周期无效')

  const now = chinaToday(today)
  const months = type === 'MONTH' ? [month] : Array.from({ length: 12 }, (_, index) => index + 1)
  const lengthOf = (list: number[]) => list.reduce((days, each) => days + daysInMonth(year, each), 0)
  const isCurrent = year === now.year && months.includes(now.month)
  const isPast = year < now.year || (year === now.year && month < now.month)
  const totalDays = lengthOf(months)
  const monthAt = (place: number) => `${String(year).padStart(4, '0')}-${twoDigits(months.at(place)!)}`
  const daysUntilToday = () => lengthOf(months.filter((each) => each < now.month)) + now.day
  return {
    type,
    year,
    month: type === 'MONTH' ? month : null,
    first: `${monthAt(0)}-01`,
    last: dayIn(monthAt(-1), 31),
    today: formatLocalDate(today),
    isCurrent,
    totalDays,
    elapsedDays: isCurrent ? daysUntilToday() : isPast ? totalDays : 0,
  }
}

export const isBetween = (value: unknown, least: number, most: number) =>
  Number.isInteger(value) && Number(value) >= least && Number(value) <= most
