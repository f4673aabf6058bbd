import { addDays, weekdayOf } from '@/ledger/dates'
import type { CockpitDetails } from '@/protocol/console/cockpit'

const DAYS = 365
/** The most records with which a day has each shade. */
const MOST_OF_LEVELS = [0, 2, 5, 10]

type Activity = CockpitDetails['heatmap_365']

export interface ActivityDay {
  dateStr: string
  count: number
  net: number
  /** From 0, where nothing happened, to 4. */
  level: number
}

/** The year that ends today, as columns of weeks: its first day stands in the row of its weekday, Sundays at the top. */
export function activityCalendar(
  activity: Activity,
  today: string,
): { firstRow: number; days: ActivityDay[] } {
  const first = addDays(today, 1 - DAYS)
  const days = Array.from({ length: DAYS }, (_, index) => {
    const dateStr = addDays(first, index)
    const { c: count = 0, n: net = 0 } = activity[dateStr] ?? {}
    return { dateStr, count, net, level: MOST_OF_LEVELS.filter((most) => count > most).length }
  })
  return { firstRow: weekdayOf(first) + 1, days }
}

export function activityStats(activity: Activity) {
  const active = Object.entries(activity).filter(([, { c }]) => c > 0)
  const peakCount = Math.max(0, ...active.map(([, { c }]) => c))
  return {
    activeDays: active.length,
    totalCount: active.reduce((total, [, { c }]) => total + c, 0),
    peakDay: active.find(([, { c }]) => c === peakCount)?.[0] ?? '',
    peakCount,
    coverageRate: ((active.length / DAYS) * 100).toFixed(1),
  }
}
