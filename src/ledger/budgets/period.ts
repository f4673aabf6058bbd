import { chinaToday, daysInMonth } from '../calendar'
import { Failure } from '@/base/failure'

export type BudgetPeriodType = 'MONTH' | 'YEAR'

export interface BudgetPeriod {
  type: BudgetPeriodType
  year: number
  /** Null for a year. */
  month: number | null
  /** What the dates of the period begin with. */
  prefix: string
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
  const daysUntilToday = () => lengthOf(months.filter((each) => each < now.month)) + now.day
  return {
    type,
    year,
    month: type === 'MONTH' ? month : null,
    prefix: [pad(year, 4), ...(type === 'MONTH' ? [pad(month, 2)] : [])].join('-'),
    isCurrent,
    totalDays,
    elapsedDays: isCurrent ? daysUntilToday() : isPast ? totalDays : 0,
  }
}

export const isBetween = (value: unknown, least: number, most: number) =>
  Number.isInteger(value) && Number(value) >= least && Number(value) <= most

const pad = (value: number, length: number) => String(value).padStart(length, '0')
