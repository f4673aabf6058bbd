import { expect, test } from 'vitest'
import { readCron } from './cron'
import { isDue } from './jobs'

const minuteOf = (time: string) => Date.parse(`${time}+08:00`) / 60_000

test.each<[string, number, string | null, string | null, boolean]>([
  ['2027-01-15T10:00', 60, null, null, true],
  ['2027-01-15T10:00', 60, null, '2027-01-15T09:00', true],
  ['2027-01-15T10:00', 60, null, '2027-01-15T09:01', false],
  // An hourly job stays one, whatever else its expression allows.
  ['2027-01-15T10:30', 60, '*/30 * * * *', '2027-01-15T10:00', false],
  ['2027-01-15T11:00', 60, '*/30 * * * *', '2027-01-15T10:00', true],
  ['2027-01-15T10:20', 30, '*/30 * * * *', null, false],
  ['2027-01-15T15:30', 30, '*/30 9-15 * * 1-5', '2027-01-15T15:00', true],
  ['2027-01-15T16:00', 30, '*/30 9-15 * * 1-5', '2027-01-15T15:30', false],
  ['2027-01-16T10:00', 30, '*/30 9-15 * * 1-5', '2027-01-15T15:30', false],
  ['2027-01-18T09:00', 30, '*/30 9-15 * * 1-5', '2027-01-15T15:30', true],
  ['2027-01-15T21:00', 1440, '0 21 * * *', '2027-01-14T21:00', true],
  ['2027-01-17T08:00', 1, '0 8 * * 7', null, true],
  ['2027-01-17T08:00', 1, '0 8 1,15 * 0', null, true],
  ['2027-01-16T08:00', 1, '0 8 1,15 * 0', null, false],
  ['2027-01-15T08:20', 1, '5/15 8 * 1 *', null, true],
  // The clock was wrong by a year, and has been set back.
  ['2027-01-15T10:00', 1440, null, '2028-01-15T10:00', true],
])(
  'at %s a job for every %i minutes and "%s", last due at %s, is due: %s',
  (time, minutes, cron, last, due) => {
    const job = { interval_minutes: minutes, cron_expr: cron, due_minute: last && minuteOf(last) }
    // Within the minute it makes no difference when somebody looks.
    for (const second of ['00.000', '59.999']) {
      expect(isDue(job as never, Date.parse(`${time}:${second}+08:00`))).toBe(due)
    }
  },
)

test.each([
  '',
  '* * * *',
  '* * * * * *',
  '60 * * * *',
  '* 5-2 * * *',
  '*/0 * * * *',
  '* * 0 * *',
  'a * * * *',
])('"%s" is no cron expression', (expression) => expect(readCron(expression)).toBeUndefined())
