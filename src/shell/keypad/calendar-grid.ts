import { deviceDate } from '@/ledger/calendar'

export interface Month {
  year: number
  /** From 1 to 12. */
  month: number
}

export interface CalendarDay extends Month {
  day: number
  /** `YYYY-MM-DD` */
  date: string
  isOfMonth: boolean
}

/** The weeks that show a month: as many as it needs. They begin on Sunday, or on the weekday given. */
export function calendarGrid({ year, month }: Month, firstWeekday = 0, fewestWeeks = 5): CalendarDay[] {
  const daysBefore = (new Date(year, month - 1, 1).getDay() - firstWeekday + 7) % 7
  const daysOfMonth = new Date(year, month, 0).getDate()
  const weeks = Math.max(fewestWeeks, Math.ceil((daysBefore + daysOfMonth) / 7))
  return Array.from({ length: weeks * 7 }, (_, index) => {
    const date = deviceDate(new Date(year, month - 1, index - daysBefore + 1))
    const day = Number(date.slice(8))
    return { ...monthOf(date), day, date, isOfMonth: index >= daysBefore && index < daysBefore + daysOfMonth }
  })
}

export const monthOf = (date: string): Month => ({
  year: Number(date.slice(0, 4)),
  month: Number(date.slice(5, 7)),
})

/** The month so many months later; earlier when negative. */
export const monthAfter = ({ year, month }: Month, months: number): Month =>
  monthOf(deviceDate(new Date(year, month - 1 + months, 1)))

export const daysAgo = (days: number) => {
  const now = new Date()
  return deviceDate(new Date(now.getFullYear(), now.getMonth(), now.getDate() - days))
}
