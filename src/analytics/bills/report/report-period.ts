import { daysInMonth, deviceDate } from '@/ledger/calendar'
import { monthName } from '@/ledger/date-names'
import { monthAfter, monthOf, readMonth } from '@/ledger/dates'

export type ReportMode = 'MONTH' | 'YEAR'

/** What a report is about, and what its curve is made of: the days of a month or the months of a year. */
export interface ReportPeriod {
  isYear: boolean
  /** `YYYY-MM` or `YYYY`, like the one before it. */
  current: string
  previous: string
  /** `5月` or `2027年` */
  name: string
  slots: number
  /** The day of a month or the month of a year. */
  slotOf: (date: string) => number
  slotName: (slot: number) => string
}

/** Whatever is not named is taken from today. */
export function readPeriod(yearMonth: string, mode: ReportMode): ReportPeriod {
  const today = deviceDate()
  if (mode === 'YEAR') {
    const year = /^\d{4}/.exec(yearMonth)?.[0] ?? today.slice(0, 4)
    return {
      isYear: true,
      current: year,
      previous: String(Number(year) - 1),
      name: `${year}年`,
      slots: 12,
      slotOf: (date) => Number(date.slice(5, 7)),
      slotName: (slot) => `${slot}月`,
    }
  }
  const month = /^\d{4}-\d{2}$/.test(yearMonth) ? yearMonth : monthOf(today)
  const name = monthName(month)
  const { year, month: number } = readMonth(month)
  return {
    isYear: false,
    current: month,
    previous: monthAfter(month, -1),
    name,
    slots: daysInMonth(year, number),
    slotOf: (date) => Number(date.slice(8, 10)),
    slotName: (slot) => `${name}${slot}日`,
  }
}
