/*
 * Checks the length of the grid, its two outer dates, and that the days of the month run from 1
 * without a gap.
 */
import { expect, test } from 'vitest'
import { calendarGrid } from './calendar-grid'

// August 2026 has 6 days before it, and 6 + 31 = 37 needs six weeks; February would fit into four
// but gets the minimum of five.
test.each([
  ['begins on a Saturday and has 31 days', '2026-08', 42, '2026-07-26', '2026-09-05'],
  ['has 28 days and begins on a Sunday', '2026-02', 35, '2026-02-01', '2026-03-07'],
  ['is a January', '2027-01', 42, '2026-12-27', '2027-02-06'],
  ['is a December', '2026-12', 35, '2026-11-29', '2027-01-02'],
])('a month that %s', (_, month, length, first, last) => {
  const days = calendarGrid(month)
  expect([days.length, days[0]!.date, days.at(-1)!.date]).toEqual([length, first, last])
  const ofMonth = days.filter(({ isOfMonth }) => isOfMonth)
  expect(ofMonth.map(({ day }) => day)).toEqual(ofMonth.map((_day, index) => index + 1))
})
