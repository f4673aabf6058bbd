import { weekdayName } from '@/ledger/calendar'
import { dayName, fullMonthName, monthName } from '@/ledger/date-names'
import { readMonth } from '@/ledger/dates'

/** How the widgets name a day. */
export function namesOfDay(date: string) {
  const weekday = weekdayName(date)
  return {
    longDate: `${readMonth(date).year}年${dayName(date)} · ${weekday}`,
    shortDate: `${dayName(date)} ${weekday.replace('星期', '周')}`,
    monthTitle: fullMonthName(date),
    month: monthName(date),
  }
}

export type DayNames = ReturnType<typeof namesOfDay>

/** Where the hands stand by the clock of the device, in degrees from 12. */
export function clockHands(now: Date) {
  const [hours, minutes, seconds] = [now.getHours(), now.getMinutes(), now.getSeconds()]
  return {
    hour: (hours % 12) * 30 + minutes * 0.5,
    minute: minutes * 6 + seconds * 0.1,
    second: seconds * 6,
  }
}
