import { dayName, fullMonthName } from '@/ledger/date-names'
import { addDays, dayIn, monthAfter, monthOf, readMonth } from '@/ledger/dates'

/** Days that a question is about, and what they are called. */
export interface Period {
  first: string
  last: string
  name: string
}

/** The whole of a book. */
export const ALL: Period = { first: '0000-01-01', last: '9999-12-31', name: '全部记录' }

const DAY_MS = 86_400_000

export const monthPeriod = (month: string): Period => ({
  first: `${month}-01`,
  last: dayIn(month, 31),
  name: fullMonthName(month),
})

export const yearPeriod = (year: number): Period => ({
  first: `${year}-01-01`,
  last: `${year}-12-31`,
  name: `${year}年`,
})

/** The month that a period is, if it is one. */
export function monthIn({ first, last }: Period): string | undefined {
  const month = monthOf(first)
  return first === `${month}-01` && last === dayIn(month, 31) ? month : undefined
}

export const countDays = ({ first, last }: Period) =>
  Math.round((Date.parse(last) - Date.parse(first)) / DAY_MS) + 1

/** The period so many of its own lengths later; earlier when negative. */
export function periodAfter(period: Period, count: number): Period {
  const month = monthIn(period)
  if (month) return monthPeriod(monthAfter(month, count))
  const { year } = readMonth(period.first)
  if (period.first === `${year}-01-01` && period.last === `${year}-12-31`) return yearPeriod(year + count)
  const days = count * countDays(period)
  return nameDays(addDays(period.first, days), addDays(period.last, days))
}

/** The same days a year ago. */
export function yearBefore(period: Period): Period {
  const month = monthIn(period)
  if (month) return monthPeriod(monthAfter(month, -12))
  const [first, last] = [period.first, period.last].map((day) =>
    dayIn(monthAfter(monthOf(day), -12), Number(day.slice(8))),
  )
  return nameDays(first!, last!)
}

function nameDays(first: string, last: string): Period {
  const { year } = readMonth(first)
  const name = first === last ? dayName(first) : `${dayName(first)}至${dayName(last)}`
  return { first, last, name: `${year}年${name}` }
}
