import { twoDigits } from '@/ledger/calendar'
import { monthHeading } from '@/ledger/date-names'
import { addDays, dayIn, isoWeek, mondayOf, monthAfter, monthOf, readMonth } from '@/ledger/dates'

// The periods that a chart can cover. All days are those of the UTC+8 calendar.

export const PERIODS = ['day', 'week', 'month', 'year', 'custom'] as const
export type ChartPeriod = (typeof PERIODS)[number]

/** The first and the last day. Without one of them the range is open on that side. */
export interface DateRange {
  start: string
  end: string
}

export interface DateTab {
  id: string
  label: string
  /** The day that stands for the period. */
  targetDate: string
}

export interface PeriodDateRange {
  startDate: string
  endDate: string
  label: string
}

/** Periods that one tap finds. */
export type DatePresetId =
  'TODAY' | 'YESTERDAY' | 'THIS_WEEK' | 'THIS_MONTH' | 'LAST_3_MONTHS' | 'THIS_YEAR' | 'CUSTOM'

export const datePresets: { id: DatePresetId; label: string }[] = [
  { id: 'TODAY', label: '今天' },
  { id: 'YESTERDAY', label: '昨天' },
  { id: 'THIS_WEEK', label: '本周' },
  { id: 'THIS_MONTH', label: '本月' },
  { id: 'LAST_3_MONTHS', label: '近3个月' },
  { id: 'THIS_YEAR', label: '今年' },
  { id: 'CUSTOM', label: '自定义 📅' },
]

const DAYS = 45
const WEEKS = 41
const YEARS = 8
const FIRST_YEAR_OF_MONTHS = 2025
const NEAR_DAYS = ['今天', '昨天', '前天']
const NEAR_YEARS = ['今年', '去年']
const UNNAMED_RANGE = '自定义区间'

/** What can be chosen of one kind, oldest first; the last one is the current period. */
export function listDateTabs(period: ChartPeriod, today: string, custom: DateRange): DateTab[] {
  const { year: thisYear, month: thisMonth } = readMonth(today)
  const isThisYear = (year: number) => year === thisYear
  switch (period) {
    case 'day':
      return countDown(DAYS, (back) => {
        const date = addDays(today, -back)
        const name = isThisYear(readMonth(date).year) ? monthAndDay(date) : date
        return { id: `day-${date}`, label: NEAR_DAYS[back] ?? name, targetDate: date }
      })
    case 'week':
      return countDown(WEEKS, (back) => {
        const targetDate = addDays(today, -7 * back)
        const { year, week } = isoWeek(targetDate)
        const name = `${twoDigits(week)}周`
        return {
          id: `week-${year}-${week}-${-back}`,
          label: isThisYear(year) ? name : `${year}-${name}`,
          targetDate,
        }
      })
    case 'month': {
      const years = thisYear - Math.max(FIRST_YEAR_OF_MONTHS, thisYear - 2)
      return countDown(Math.max(0, 12 * years + thisMonth), (back) => {
        const month = monthAfter(monthOf(today), -back)
        const name = isThisYear(readMonth(month).year) ? month.slice(5) : month
        return { id: `month-${month}`, label: `${name}月`, targetDate: `${month}-01` }
      })
    }
    case 'year':
      return countDown(YEARS, (back) => {
        const year = thisYear - back
        return { id: `year-${year}`, label: NEAR_YEARS[back] ?? `${year}年`, targetDate: `${year}-01-01` }
      })
    case 'custom': {
      const { start, end } = custom
      const label = start && end ? `${monthAndDay(start)} ~ ${monthAndDay(end)}` : UNNAMED_RANGE
      return [{ id: 'custom-range', label, targetDate: start }]
    }
  }
}

/** The days of the period around a date, or those of one's own range. */
export function rangeOf(period: ChartPeriod, date: string, custom: DateRange): PeriodDateRange {
  const year = date.slice(0, 4)
  const month = monthOf(date)
  switch (period) {
    case 'day':
      return { startDate: date, endDate: date, label: `${date} (单日)` }
    case 'week': {
      const startDate = mondayOf(date)
      const endDate = addDays(startDate, 6)
      return { startDate, endDate, label: `${monthAndDay(startDate)} ~ ${monthAndDay(endDate)}` }
    }
    case 'month':
      return {
        startDate: `${month}-01`,
        endDate: dayIn(month, 31),
        label: monthHeading(month),
      }
    case 'year':
      return { startDate: `${year}-01-01`, endDate: `${year}-12-31`, label: `${year}年度` }
    case 'custom': {
      const { start, end } = custom
      return { startDate: start, endDate: end, label: start && end ? `${start} 至 ${end}` : UNNAMED_RANGE }
    }
  }
}

/** Three calendar months back. A day that the month lacks runs over into the next one. */
export function threeMonthsBefore(today: string): string {
  const month = monthAfter(monthOf(today), -3)
  return addDays(`${month}-01`, Number(today.slice(8)) - 1)
}

const countDown = <T>(count: number, make: (back: number) => T) =>
  Array.from({ length: count }, (_, index) => make(count - 1 - index))

const monthAndDay = (date: string) => date.slice(5)
