import { Failure } from '@/base/failure'

// Days and months are counted in UTC+8 wherever the device is. The functions named after the device go by its own
// clock instead.

const CHINA_OFFSET = 8 * 60 * 60 * 1000
const WEEKDAYS = ['星期日', '星期一', '星期二', '星期三', '星期四', '星期五', '星期六']

/** A date, milliseconds, or a text; a text without a zone is a time in UTC+8. Whatever can't be read means now. */
export type Moment = Date | number | string | null

export function chinaToday(date = new Date()) {
  const { year, month, day } = chinaDateParts(date)
  return { year, month, day }
}

export function chinaDateParts(moment?: Moment) {
  const clock = chinaClock(moment)
  const year = clock.getUTCFullYear()
  const month = clock.getUTCMonth() + 1
  return {
    year,
    month,
    day: clock.getUTCDate(),
    hours: clock.getUTCHours(),
    minutes: clock.getUTCMinutes(),
    seconds: clock.getUTCSeconds(),
    weekday: clock.getUTCDay(),
    daysInMonth: daysInMonth(year, month),
  }
}

/** The month counts from 1. */
export function daysInMonth(year: number, month: number): number {
  if (month === 2) return year % 4 === 0 && (year % 100 !== 0 || year % 400 === 0) ? 29 : 28
  return [4, 6, 9, 11].includes(month) ? 30 : 31
}

/** `YYYY-MM-DD` in UTC+8. */
export function formatLocalDate(moment?: Moment): string {
  const text = trimmed(moment)
  return /^\d{4}-\d{2}-\d{2}$/.test(text) ? text : chinaClock(moment).toISOString().slice(0, 10)
}

/** `YYYY-MM` in UTC+8. */
export function formatLocalMonth(moment?: Moment): string {
  const text = trimmed(moment)
  return /^\d{4}-\d{2}(?:$|-\d{2})/.test(text)
    ? text.slice(0, 7)
    : chinaClock(moment).toISOString().slice(0, 7)
}

/** `HH:mm:ss` in UTC+8. */
export function formatChinaTime(moment?: Moment): string {
  const text = trimmed(moment)
  if (/^\d{2}:\d{2}(?::\d{2})?$/.test(text)) return text.padEnd(8, ':00')
  return chinaClock(moment).toISOString().slice(11, 19)
}

/** `YYYY-MM-DD HH:mm` in UTC+8. */
export const formatChinaMinute = (moment?: Moment) =>
  `${formatLocalDate(moment)} ${formatChinaTime(moment).slice(0, 5)}`

/** The same moment for every program, with the clock of UTC+8 in front for whoever reads the text as it stands. */
export const formatChinaMoment = (moment?: Moment) =>
  `${formatLocalDate(moment)}T${formatChinaTime(moment)}+08:00`

/** Without a moment the fallback is made to look alike: `周三` becomes `星期三`. */
export function weekdayName(moment?: Moment, fallback = ''): string {
  if (moment === undefined || moment === null || moment === '') return fallback.replace(/^周/, '星期')
  return WEEKDAYS[chinaClock(moment).getUTCDay()]!
}

export function validateDate(text: unknown): string {
  const date = typeof text === 'string' ? /^(?!0000)(\d{4})-(\d{2})-(\d{2})$/.exec(text) : null
  if (!date) throw new Failure('请选择有效日期')
  const [year = 0, month = 0, day = 0] = date.slice(1).map(Number)
  if (!dateOf(year, month, day)) throw new Failure('请选择真实的日历日期')
  return date[0]
}

/** `YYYY-MM-DD`; nothing for a day that no calendar has. */
export function dateOf(year: number, month: number, day: number): string | undefined {
  const exists = month >= 1 && month <= 12 && day >= 1 && day <= daysInMonth(year, month)
  return exists ? [String(year).padStart(4, '0'), twoDigits(month), twoDigits(day)].join('-') : undefined
}

/** `YYYY-MM-DD` by the clock of the device. */
export function deviceDate(date = new Date()): string {
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(twoDigits).join('-')
}

/** `HH:mm:ss` by the clock of the device. */
export function deviceTime(date = new Date()): string {
  return [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':')
}

/** A date whose UTC fields show the time in UTC+8. */
function chinaClock(moment?: Moment): Date {
  const text = trimmed(moment)
  const wall = /^(\d{4}-\d{2})(?:(-\d{2})(?:[T ](\d{2}:\d{2})(?:(:\d{2})(?:\.\d+)?)?)?)?$/.exec(text)
  if (wall) {
    const [, month, day = '-01', time, seconds = ''] = wall
    return readWallTime(month + day, time && `T${time}${seconds}Z`) ?? chinaClock()
  }
  const instant = typeof moment === 'string' ? Date.parse(text) : Number(moment ?? NaN)
  const shifted = new Date(instant + CHINA_OFFSET)
  return Number.isNaN(shifted.getTime()) ? new Date(Date.now() + CHINA_OFFSET) : shifted
}

/** Reads a date and time into UTC fields. Engines roll an impossible day over into the next month. */
function readWallTime(day: string, time = ''): Date | undefined {
  const date = new Date(day + time)
  return date.getUTCDate() === Number(day.slice(8)) ? date : undefined
}

const trimmed = (moment?: Moment) => (typeof moment === 'string' ? moment.trim() : '')

export const twoDigits = (value: number) => String(value).padStart(2, '0')
