/*
 * Turns a date or a pair of dates into the days a chart covers, and those days into the points on
 * its axis. `periodAround` and `periodBetween` settle the range and its unit, and `pointsOf` then
 * lists hours, days or months from them. Dates stay YYYY-MM-DD text throughout, so comparing
 * strings compares days.
 */
import { twoDigits, validateDate } from '@/ledger/calendar'
import { addDays, dayIn, mondayOf, monthAfter, monthOf } from '@/ledger/dates'
import { Failure } from '@/base/failure'

/** The days that a chart covers, and how finely it tells them apart. */
export interface ChartPeriod {
  /**
   * Both ends belong to the period.
   */
  first: string
  last: string
  /**
   * The report also groups its sums by the field of this name.
   */
  unit: 'hour' | 'day' | 'month'
}

export interface ChartPoint {
  /** What the time of its records begins with. */
  full_date: string
  date_label: string
}

const MOST_DAILY_POINTS = 62
/**
 * Reached by months only, as days stop at 62: 600 months are 50 years.
 */
const MOST_POINTS = 600

/** The day, Monday-to-Sunday week, month or year around a date. */
export function periodAround(kind: 'day' | 'week' | 'month' | 'year', target: string): ChartPeriod {
  const date = validateDate(target)
  const year = date.slice(0, 4)
  const month = monthOf(date)
  switch (kind) {
    case 'day':
      return { first: date, last: date, unit: 'hour' }
    case 'week': {
      const monday = mondayOf(date)
      return { first: monday, last: addDays(monday, 6), unit: 'day' }
    }
    case 'month':
      // 31 stands for the end of any month: 2028-02 ends on 2028-02-29.
      return { first: `${month}-01`, last: dayIn(month, 31), unit: 'day' }
    case 'year':
      return { first: `${year}-01-01`, last: `${year}-12-31`, unit: 'month' }
  }
}

export function periodBetween(start: string, end: string): ChartPeriod {
  const [first, last] = [validateDate(start), validateDate(end)]
  if (first > last) throw new Failure('开始日期不能晚于结束日期')
  // Both ends count. From 2026-01-31, 62 days on is 2026-04-03, so a range up to 04-02 has 62
  // daily points and one up to 04-03 goes by months.
  return { first, last, unit: addDays(first, MOST_DAILY_POINTS) > last ? 'day' : 'month' }
}

export function pointsOf({ first, last, unit }: ChartPeriod): ChartPoint[] {
  if (unit === 'hour') {
    const hours = Array.from({ length: 24 }, (_, hour) => `${twoDigits(hour)}:00`)
    return hours.map((hour) => ({ full_date: `${first} ${hour}`, date_label: hour }))
  }
  if (unit === 'day') {
    const days = listUntil(last, first, (day) => addDays(day, 1))
    return days.map((day) => ({ full_date: day, date_label: day.slice(5) }))
  }
  const isOneYear = first.slice(0, 4) === last.slice(0, 4)
  // A month is compared with a full date here. '2026-04' sorts before '2026-04-02', so the month
  // in which the range ends is still listed.
  const months = listUntil(last, monthOf(first), (month) => monthAfter(month, 1))
  return months.map((month) => ({
    full_date: month,
    date_label: isOneYear ? `${Number(month.slice(5))}月` : month,
  }))
}

/** A range of centuries ends early: nobody could tell its points apart. */
function listUntil(last: string, first: string, next: (date: string) => string): string[] {
  const dates: string[] = []
  for (let date = first; date <= last && dates.length < MOST_POINTS; date = next(date)) dates.push(date)
  return dates
}
