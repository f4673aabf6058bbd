import { daysInMonth } from '@/ledger/calendar'
import { addDays, monthOf, readMonth, weekdayOf } from '@/ledger/dates'

export interface CalendarDay {
  /** `YYYY-MM-DD` */
  date: string
  /** From 1 to 31. */
  day: number
  isOfMonth: boolean
}

/** The weeks that show a month: as many as it needs. They begin on Sunday, or on the weekday given. */
export function calendarGrid(month: string, firstWeekday = 0, fewestWeeks = 5): CalendarDay[] {
  const first = `${month}-01`
  const daysBefore = (weekdayOf(first) - firstWeekday + 7) % 7
  const { year, month: number } = readMonth(month)
  const weeks = Math.max(fewestWeeks, Math.ceil((daysBefore + daysInMonth(year, number)) / 7))
  return Array.from({ length: weeks * 7 }, (_, index) => {
    const date = addDays(first, index - daysBefore)
    return { date, day: Number(date.slice(8)), isOfMonth: monthOf(date) === month }
  })
}
