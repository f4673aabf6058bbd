/*
 * Checks the calendar's weeks, the short row around a day and the tiles of a streak. Cells and
 * tiles are turned into one sign each, so that a whole row can be compared as a string.
 */
import { expect, test } from 'vitest'
import { calendarWeeks, daysAround, type CalendarCell } from './calendar-weeks'
import { weekTiles } from './week-tiles'

/** ✓ checked in, 今 today, 补 missed, · nothing to say, and a blank beside the month. */
const signOf = ({ day, isPunched, isToday, isPastMissed }: CalendarCell) =>
  day ? (isPunched ? '✓' : isToday ? '今' : isPastMissed ? '补' : '·') : ' '

const PUNCHED = ['2026-08-02', '2026-08-03', '2026-08-05']

// August 2026 begins on a Saturday, hence six blanks. A check-in hides the sign of today, as on
// the 5th in the first case. With the check-ins undefined the past days stay neutral, whereas an
// empty list makes them all missed.
test.each([
  ['a month that begins on a Saturday', '2026-08', '2026-08-05', PUNCHED, '      补|✓✓补✓···'],
  ['today before the check-in', '2026-08', '2026-08-06', PUNCHED, '      补|✓✓补✓今··'],
  ['the calendar still on its way', '2026-08', '2026-08-06', undefined, '      ·|····今··'],
  ['a month that begins on a Sunday', '2026-02', '2026-08-06', [], '补补补补补补补|补补补补补补补'],
  ['a month to come', '2026-11', '2026-08-06', [], '·······|·······'],
])('the first weeks with %s', (_, month, today, punched, signs) => {
  const weeks = calendarWeeks(month, today, punched)
  const first = weeks.slice(0, 2).map((week) => week.map(signOf).join(''))
  expect(first.join('|')).toBe(signs)
})

// The row keeps five days at the edges: for the 31st the start would be index 28, but is held at
// 31 - 5 = 26, the 27th.
test.each([
  ['2026-08-01', [1, 2, 3, 4, 5]],
  ['2026-08-16', [14, 15, 16, 17, 18]],
  ['2026-08-31', [27, 28, 29, 30, 31]],
])('around %s stand %j', (date, days) => {
  const around = daysAround(date, calendarWeeks('2026-08', '2026-09-01', []))
  expect(around.map(({ day }) => day)).toEqual(days)
})

// The next tile is marked only while today is open: one day with today done shows no '>', four
// days without today mark the fifth. From seven on the row stays full.
test.each([
  [0, false, '>······'],
  [1, true, '✓······'],
  [4, false, '✓✓✓✓>··'],
  [7, false, '✓✓✓✓✓✓✓'],
  [30, true, '✓✓✓✓✓✓✓'],
])('after %i days in a row, today among them: %s', (continuous_punch_days, has_punched_today, signs) => {
  const tiles = weekTiles({ continuous_punch_days, has_punched_today })
  const SIGNS = { reached: '✓', next: '>', pending: '·' }
  expect(tiles.map(({ state }) => SIGNS[state]).join('')).toBe(signs)
  expect(tiles.map(({ label }) => label).join(' ')).toBe('+5 +5 +6 +7 +7 +7 +7')
})
