import { expect, test } from 'vitest'
import { addDays, dayIn, isoWeek, mondayOf, monthAfter } from './dates'

test('months turn over at the ends of a year', () => {
  expect([monthAfter('2026-12', 1), monthAfter('2026-01', -1), monthAfter('2026-05', -29)]).toEqual([
    '2027-01',
    '2025-12',
    '2023-12',
  ])
})

test.each([
  ['2027-02', '2027-02-28'],
  ['2028-02', '2028-02-29'],
  ['2027-04', '2027-04-30'],
  ['2027-12', '2027-12-31'],
])('the 31st is in %s the %s', (month, date) => {
  expect(dayIn(month, 31)).toBe(date)
})

test('a week leads over the end of a month, also when the clocks change', () => {
  expect([addDays('2027-05-28', 7), addDays('2027-03-02', -7), addDays('2027-03-25', 7)]).toEqual([
    '2027-06-04',
    '2027-02-23',
    '2027-04-01',
  ])
  expect([mondayOf('2027-01-03'), mondayOf('2027-01-04')]).toEqual(['2026-12-28', '2027-01-04'])
})

test.each([
  ['2026-11-03', 2026, 45],
  ['2027-01-01', 2026, 53],
  ['2025-12-29', 2026, 1],
  ['2026-01-04', 2026, 1],
])('%s lies in week %i-%i', (date, year, week) => expect(isoWeek(date)).toEqual({ year, week }))
