import { Failure } from '@/base/failure'
import { validateDate } from '../calendar'

const DAY = /^(\d{4})[-/.年]?(\d{1,2})[-/.月]?(\d{1,2})日?(?:$|[ T]+|(?=\d{6}$))/
const CLOCK = /^([01]?\d|2[0-3]):?([0-5]\d)(?::?([0-5]\d))?$/

/** Spreadsheets write `2026/5/1 8:05` where an export had `2026-05-01 08:05:00`, and banks `20260501` with the time beside it. */
export function readMoment(moment: string, beside = ''): { trans_date: string; trans_time?: string } {
  const [written, year, month = '', day = ''] = DAY.exec(moment) ?? []
  if (!written) throw new Failure('日期无法识别')
  const trans_date = validateDate([year, month.padStart(2, '0'), day.padStart(2, '0')].join('-'))
  const [, hour, minute, second = '00'] = CLOCK.exec(moment.slice(written.length) || beside) ?? []
  const trans_time = hour && [hour.padStart(2, '0'), minute, second].join(':')
  // Midnight stands where only the day is known.
  return trans_time && trans_time !== '00:00:00' ? { trans_date, trans_time } : { trans_date }
}
