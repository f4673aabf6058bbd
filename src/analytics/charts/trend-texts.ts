import { weekdayName } from '@/ledger/calendar'
import { monthHeading } from '@/ledger/date-names'
import type { Place } from '@/ui/charts/curve'
import { BOX, type TrendEntry, type TrendPoint } from './trend-curve'

// What the tooltip over a point of the trend says, and where it stands.

/** `01月19日 周二`, `01月19日 14:00` or `2027年01月`. */
export function trendDate({ full_date, date_label }: TrendEntry): string {
  if (!full_date) return date_label
  const [date = '', time] = full_date.split(' ')
  const [, month, day, ...others] = date.split('-')
  if (others.length || !month || (time && !day)) return full_date
  if (!day) return monthHeading(date)
  return `${month}月${day}日 ${time ?? weekdayName(date).replace('星期', '周')}`
}

export function trendInsight({ amount, isMax }: TrendPoint, average: number, isHourly: boolean): string {
  if (!amount) return isHourly ? '该时段无收支' : '当日无支出'
  if (isMax) return isHourly ? '🌟 当日最高峰时段' : '🌟 本期消费最高峰'
  if (average <= 0) return ''
  const percent = Math.round((Math.abs(amount - average) / average) * 100)
  return amount > average ? `高于平均 +${percent}%` : `低于平均 -${percent}%`
}

/** Near an edge of the drawing it leans inwards. */
export function tooltipPlace({ x, y }: Place) {
  const left = (x / BOX.width) * 100
  const shift = left < 20 ? 15 : left > 80 ? 85 : 50
  return {
    left: `${left}%`,
    top: `${Math.max(4, (y / BOX.height) * 100 - 8)}%`,
    transform: `translate(-${shift}%, -100%)`,
  }
}
