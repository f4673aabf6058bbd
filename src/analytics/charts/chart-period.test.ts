/*
 * Pins the pure date arithmetic behind the period tabs, the range of a chosen period and the
 * three-month preset. Each case passes its own today, so no clock is read and year ends and leap
 * days stay testable.
 */
import { expect, test } from 'vitest'
import { listDateTabs, rangeOf, threeMonthsBefore, type ChartPeriod } from './chart-period'

const NO_RANGE = { start: '', end: '' }
/**
 * NO_RANGE is enough here because only the custom kind reads the range.
 */
const labelsOn = (today: string, period: ChartPeriod) =>
  listDateTabs(period, today, NO_RANGE).map(({ label }) => label)

// The first tab lies count - 1 steps back: 45 day tabs on 2026-11-03 start 44 days earlier, on
// 09-20. Months begin at January two years back but not before 2025, so November 2026 gives 12 +
// 11 = 23 and December 2024 gives -12 + 12 = 0.
test.each<[ChartPeriod, string, number, string[], string[]]>([
  ['day', '2026-11-03', 45, ['09-20'], ['10-31', '前天', '昨天', '今天']],
  ['day', '2027-01-04', 45, ['2026-11-21'], ['01-01', '前天', '昨天', '今天']],
  ['week', '2026-11-03', 41, ['05周'], ['44周', '45周']],
  ['week', '2027-01-01', 41, ['2026-13周'], ['2026-52周', '2026-53周']],
  ['week', '2025-12-29', 41, ['13周'], ['52周', '2026-01周']],
  ['month', '2026-11-03', 23, ['2025-01月', '2025-02月'], ['10月', '11月']],
  ['month', '2028-03-15', 27, ['2026-01月'], ['2027-12月', '01月', '02月', '03月']],
  ['month', '2024-12-31', 0, [], []],
  ['year', '2026-11-03', 8, ['2019年'], ['2024年', '去年', '今年']],
])('the %s tabs on %s', (period, today, count, first, last) => {
  const labels = labelsOn(today, period)
  expect(labels).toHaveLength(count)
  expect(labels.slice(0, first.length)).toEqual(first)
  expect(labels.slice(labels.length - last.length)).toEqual(last)
})

// 2027-01-01 falls in ISO week 53 of 2026, so id and label carry 2026. The id ends in the negated
// distance, hence the double dash one week back.
test('a tab is known by its own week, also where that belongs to another year', () => {
  const [earlier, current] = listDateTabs('week', '2027-01-01', NO_RANGE).slice(-2)
  expect(current).toEqual({ id: 'week-2026-53-0', label: '2026-53周', targetDate: '2027-01-01' })
  expect(earlier!.id).toBe('week-2026-52--1')
})

test.each<[ChartPeriod, string, string, string, string]>([
  ['day', '2026-11-03', '2026-11-03', '2026-11-03', '2026-11-03 (单日)'],
  ['week', '2026-11-08', '2026-11-02', '2026-11-08', '11-02 ~ 11-08'],
  ['month', '2028-02-10', '2028-02-01', '2028-02-29', '2028年02月'],
  ['year', '2026-11-03', '2026-01-01', '2026-12-31', '2026年度'],
])('the %s around %s', (period, date, startDate, endDate, label) => {
  expect(rangeOf(period, date, NO_RANGE)).toEqual({ startDate, endDate, label })
})

// With one side open there is no pair of days to print, so tab and range both fall back to the
// fixed label.
test.each([
  [{ start: '2026-02-01', end: '2026-03-10' }, '02-01 ~ 03-10', '2026-02-01 至 2026-03-10'],
  [{ start: '2026-02-01', end: '' }, '自定义区间', '自定义区间'],
])('a range of one’s own: %o', (custom, tab, label) => {
  expect(listDateTabs('custom', '2026-11-03', custom)).toEqual([
    { id: 'custom-range', label: tab, targetDate: custom.start },
  ])
  expect(rangeOf('custom', '', custom)).toEqual({ startDate: custom.start, endDate: custom.end, label })
})

// February lacks a 31st: 30 days after 2026-02-01 is 03-03, and in leap year 2028 it is 03-02.
test.each([
  ['2026-05-31', '2026-03-03'],
  ['2028-05-31', '2028-03-02'],
  ['2026-01-15', '2025-10-15'],
])('three months before %s is %s', (today, date) => expect(threeMonthsBefore(today)).toBe(date))
