import { dayName, fullMonthName } from '@/ledger/date-names'
import { addDays, dayIn, daysBetween, monthAfter, monthOf, readMonth } from '@/ledger/dates'

/** Days that a question is about, and what they are called. */
export interface Period {
  first: string
  last: string
  name: string
}

/** The whole of a book. */
export const ALL: Period = { first: '0000-01-01', last: '9999-12-31', name: '全部记录' }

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

function yearIn({ first, last }: Period): number | undefined {
  const { year } = readMonth(first)
  return first === `${year}-01-01` && last === `${year}-12-31` ? year : undefined
}

export const countDays = ({ first, last }: Period) => daysBetween(first, last) + 1

/** The period so many of its own lengths later; earlier when negative. */
export function periodAfter(period: Period, count: number): Period {
  const month = monthIn(period)
  if (month) return monthPeriod(monthAfter(month, count))
  const year = yearIn(period)
  if (year) return yearPeriod(year + count)
  const days = count * countDays(period)
  return nameDays(addDays(period.first, days), addDays(period.last, days))
}

/** The same days a year ago. */
export function yearBefore(period: Period): Period {
  const [month, year] = [monthIn(period), yearIn(period)]
  if (month) return monthPeriod(monthAfter(month, -12))
  if (year) return yearPeriod(year - 1)
  const [first, last] = [period.first, period.last].map((day) =>
    dayIn(monthAfter(monthOf(day), -12), Number(day.slice(8))),
  )
  return nameDays(first!, last!)
}

const nameDays = (first: string, last: string): Period => ({
  first,
  last,
  name: first === last ? fullDayName(first) : `${fullDayName(first)}至${dayName(last)}`,
})

const fullDayName = (day: string) => `${readMonth(day).year}年${dayName(day)}`

/** A day of a period, with its year where the period has several. */
export const dayNameIn = ({ first, last }: Period, day: string) =>
  readMonth(first).year === readMonth(last).year ? dayName(day) : fullDayName(day)
