import { afterEach, expect, test, vi } from 'vitest'
import { calendarGrid, daysAgo, monthAfter } from './calendar-grid'

afterEach(() => vi.useRealTimers())

test.each([
  ['begins on a Saturday and has 31 days', 2026, 8, 42, '2026-07-26', '2026-09-05'],
  ['has 28 days and begins on a Sunday', 2026, 2, 35, '2026-02-01', '2026-03-07'],
  ['is a January', 2027, 1, 42, '2026-12-27', '2027-02-06'],
  ['is a December', 2026, 12, 35, '2026-11-29', '2027-01-02'],
])('a month that %s', (_, year, month, length, first, last) => {
  const days = calendarGrid({ year, month })
  expect([days.length, days[0]!.date, days.at(-1)!.date]).toEqual([length, first, last])
  const ofMonth = days.filter(({ isOfMonth }) => isOfMonth)
  expect(ofMonth.map(({ day }) => day)).toEqual(ofMonth.map((_day, index) => index + 1))
  expect(new Set(ofMonth.map((day) => day.month))).toEqual(new Set([month]))
})

test('months turn over at the ends of a year', () => {
  expect(monthAfter({ year: 2026, month: 12 }, 1)).toEqual({ year: 2027, month: 1 })
  expect(monthAfter({ year: 2026, month: 1 }, -1)).toEqual({ year: 2025, month: 12 })
})

test('yesterday is the day before, by the clock of the device', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 1, 0, 30) })
  expect([0, 1, 2].map(daysAgo)).toEqual(['2026-03-01', '2026-02-28', '2026-02-27'])
})
