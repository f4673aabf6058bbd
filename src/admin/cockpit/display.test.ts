import { expect, test } from 'vitest'
import { activityCalendar, activityStats } from './activity'
import { calcHourlyBarHeight, incomePercent } from './bars'

const activityOf = (counts: Record<string, number>) =>
  Object.fromEntries(Object.entries(counts).map(([day, c]) => [day, { c, n: -c }]))

test('the calendar is a year of days that ends today, each in the shade of its records', () => {
  const counts = { '2027-01-15': 11, '2027-01-14': 10, '2027-01-13': 3, '2027-01-12': 2, '2026-01-15': 9 }
  const { firstRow, days } = activityCalendar(activityOf(counts), '2027-01-15')
  // A Friday: below Sunday to Thursday.
  expect([firstRow, days.length, days[0]!.dateStr]).toEqual([6, 365, '2026-01-16'])
  expect(days.slice(-5)).toEqual([
    { dateStr: '2027-01-11', count: 0, net: 0, level: 0 },
    { dateStr: '2027-01-12', count: 2, net: -2, level: 1 },
    { dateStr: '2027-01-13', count: 3, net: -3, level: 2 },
    { dateStr: '2027-01-14', count: 10, net: -10, level: 3 },
    { dateStr: '2027-01-15', count: 11, net: -11, level: 4 },
  ])
})

test('the first of the busiest days is named', () => {
  expect(activityStats(activityOf({ '2027-01-01': 2, '2027-01-05': 7, '2027-01-09': 7 }))).toEqual({
    activeDays: 3,
    totalCount: 16,
    peakDay: '2027-01-05',
    peakCount: 7,
    coverageRate: '0.8',
  })
  expect(activityStats({})).toMatchObject({ activeDays: 0, peakDay: '', peakCount: 0, coverageRate: '0.0' })
})

test.each([
  [0, 400, 0],
  [1, 400, 10],
  [100, 400, 33],
  [400, 400, 65],
])('an hour with %i records of at most %i has a bar of %i percent', (count, max, height) => {
  expect(calcHourlyBarHeight(count, max)).toBe(height)
})

test('a bar is shared by income and expense', () => {
  expect([incomePercent(1, 2), incomePercent(0, 5), incomePercent(0, 0)]).toEqual([33, 0, 50])
})
