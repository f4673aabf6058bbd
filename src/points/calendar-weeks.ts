import { calendarGrid } from '@/ui/calendar/calendar-grid'

export interface CalendarCell {
  /** Nothing beside the month. */
  day: number | null
  dateStr: string
  isPunched: boolean
  isToday: boolean
  isPastMissed: boolean
}

/** The weeks of a month, from Sunday on. Until its check-ins are known, no day was missed. */
export function calendarWeeks(month: string, today: string, punchedDates?: string[]): CalendarCell[][] {
  const cells = calendarGrid(month, 0, 0).map(({ date, day, isOfMonth }) => {
    const isPunched = isOfMonth && Boolean(punchedDates?.includes(date))
    return {
      day: isOfMonth ? day : null,
      dateStr: isOfMonth ? date : '',
      isPunched,
      isToday: isOfMonth && date === today,
      isPastMissed: isOfMonth && punchedDates !== undefined && !isPunched && date < today,
    }
  })
  return Array.from({ length: cells.length / 7 }, (_, week) => cells.slice(week * 7, week * 7 + 7))
}

const SHOWN_AROUND = 5

/** A day with its neighbours. It stands in the middle unless the month begins or ends there. */
export function daysAround(date: string, weeks: CalendarCell[][]): CalendarCell[] {
  const days = weeks.flat().filter(({ day }) => day)
  const place = days.findIndex(({ dateStr }) => dateStr === date)
  const first = Math.min(Math.max(place - 2, 0), days.length - SHOWN_AROUND)
  return days.slice(first, first + SHOWN_AROUND)
}
