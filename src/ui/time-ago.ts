import { deviceDate, deviceTime } from '@/ledger/calendar'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** By the clock of the device, as `2027-01-01 08:30`; the empty text for no time. */
export const fullTime = (time?: string | null) => exactTime(time).slice(0, 16)

/** The same to the second. */
export function exactTime(time?: string | null): string {
  const date = new Date(time ?? '')
  return Number.isNaN(date.getTime()) ? '' : `${deviceDate(date)} ${deviceTime(date)}`
}

/** When a notice came, by the clock of the device. A day here is the time that has passed, not the calendar's. */
export function formatTimeAgo(time?: string | null): string {
  const date = new Date(time ?? '')
  const passed = Date.now() - date.getTime()
  if (Number.isNaN(passed)) return ''
  if (passed < MINUTE) return '刚刚'
  if (passed < HOUR) return `${Math.floor(passed / MINUTE)}分钟前`
  const clock = deviceTime(date).slice(0, 5)
  if (passed < DAY) return `今天 ${clock}`
  if (passed < 2 * DAY) return `昨天 ${clock}`
  return passed < 365 * DAY ? `${deviceDate(date).slice(5)} ${clock}` : date.toLocaleDateString()
}
