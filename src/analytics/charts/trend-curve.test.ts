/*
 * Checks the trend's geometry, its tooltip texts and the donut's slices as pure functions, without
 * a component or a clock. Most trends are built from bare amounts, so expected places can be
 * worked out from the drawing box alone.
 */
import { expect, test } from 'vitest'
import type { AnalyticsReport } from '@/ledger/analytics-report'
import { smoothPath } from '@/ui/charts/curve'
import { drawSlices } from './donut'
import { placeAverage, placePoints, presentEnd, sampleEntries } from './trend-curve'
import { tooltipPlace, trendDate, trendInsight } from './trend-texts'

/**
 * The label is the entry's index, so a sampled list reads as positions.
 */
const trendOf = (...amounts: number[]) =>
  amounts.map((amount, index) => ({ amount, date_label: String(index), full_date: '' }))

// Height is 108 - 88 * amount / top, and top is at least 1: a lone 0.5 lands at 108 - 44 = 64
// instead of filling the box. A single point sits in the middle, at x 160.
test.each([
  [[50], ['160 20'], 'M 160 20'],
  [[0.5], ['160 64'], 'M 160 64'],
  [[100, 0], ['12 20', '308 108'], 'M 12 20 L 308 108'],
  [[0, 0], ['12 108', '308 108'], 'M 12 108 L 308 108'],
  [[], [], ''],
])('the trend %j', (amounts, places, line) => {
  const points = placePoints(trendOf(...amounts))
  expect(points.map(({ x, y }) => `${x} ${y}`)).toEqual(places)
  expect(smoothPath(points)).toBe(line)
})

// Equal highest amounts are all marked. 0.5 is not, because it is compared with the top of 1
// rather than with the largest amount.
test('the highest point is one that is worth something, and there is no average of nothing', () => {
  const highest = (...amounts: number[]) => placePoints(trendOf(...amounts)).map(({ isMax }) => isMax)
  expect([highest(7, 3, 7), highest(0, 0), highest(0.5)]).toEqual([
    [true, false, true],
    [false, false],
    [false],
  ])
  expect(placeAverage({ trend: trendOf(100, 0), avg_amount: 50 })).toBe(64)
  expect(placeAverage({ trend: trendOf(0, 0), avg_amount: 0 })).toBeUndefined()
})

// Dates are compared as text, so '2027-02' sorts before any day of that month and counts as begun.
// An amount on a later date pulls the end out to it, as in the fourth case; with neither, the end
// is 0.
test.each([
  [['2027-01', '2027-02', '2027-03'], [5, 0, 0], 160],
  [['2027-02-18', '2027-02-19', '2027-02-20'], [0, 5, 0], 160],
  [['2027-02-19 14:00', '2027-02-19 15:00', '2027-02-19 16:00'], [0, 0, 0], 12],
  [['2027-02-20', '2027-02-21', '2027-02-22'], [0, 0, 5], 308],
  [['2027-02-20', '2027-02-21'], [0, 0], 0],
])('of %j with %j the present ends at %d', (dates, amounts, end) => {
  const trend = dates.map((full_date, index) => ({ full_date, date_label: '', amount: amounts[index]! }))
  expect(presentEnd(placePoints(trend), '2027-02-19 14:30:00')).toBe(end)
})

// Twelve entries give a step of floor(12 / 5) = 2, and the last one, 11, is added although it is
// off the step. With 31 the last index, 30, is on the step already.
test.each([
  [8, '0 1 2 3 4 5 6 7'],
  [12, '0 2 4 6 8 10 11'],
  [31, '0 6 12 18 24 30'],
])('of %i entries these are named: %s', (count, named) => {
  const entries = sampleEntries(trendOf(...Array<number>(count).fill(1)))
  expect(entries.map(({ date_label }) => date_label).join(' ')).toBe(named)
})

test.each([
  ['2027-01-19', '01月19日 周二'],
  ['2027-01-19 14:00', '01月19日 14:00'],
  ['2027-01', '2027年01月'],
  ['第3周', '第3周'],
  ['', '短'],
])('%s reads %s', (full_date, text) => {
  expect(trendDate({ full_date, date_label: '短', amount: 0 })).toBe(text)
})

// Nothing booked is tested first, then the peak, then the average. An amount equal to the average
// takes the lower branch and reads -0%.
test.each([
  [0, false, '当日无支出', '该时段无收支'],
  [900, true, '🌟 本期消费最高峰', '🌟 当日最高峰时段'],
  [352, false, '高于平均 +252%', '高于平均 +252%'],
  [100, false, '低于平均 -0%', '低于平均 -0%'],
  [27.5, false, '低于平均 -73%', '低于平均 -73%'],
])('%d beside an average of 100', (amount, isMax, ofDay, ofHour) => {
  const point = { amount, isMax, x: 0, y: 0, raw: trendOf(amount)[0]! }
  expect([trendInsight(point, 100, false), trendInsight(point, 100, true)]).toEqual([ofDay, ofHour])
})

test.each([
  [30, 'translate(-15%, -100%)'],
  [160, 'translate(-50%, -100%)'],
  [300, 'translate(-85%, -100%)'],
])('at %i the tooltip leans away from the edge', (x, transform) => {
  expect(tooltipPlace({ x, y: 20 }).transform).toBe(transform)
})

// The ring measures about 276.46 around, so 50 percent is 138.23 and each offset is minus the sum
// of the arcs before it. The shares add up to 75.4 and are not stretched to close the ring.
test('slices follow each other in the order of the ranking, and leave open what is missing to a hundred', () => {
  const ranking = [50, 25, 0.4].map((percentage) => ({ percentage })) as AnalyticsReport['ranking']
  const slices = drawSlices(ranking)
  expect(slices.map(({ strokeDasharray }) => strokeDasharray)).toEqual([
    '138.23 138.23',
    '69.12 207.35',
    '1.11 275.35',
  ])
  expect(slices.map(({ strokeDashoffset }) => Math.round(strokeDashoffset))).toEqual([0, -138, -207])
  const eleven = drawSlices(Array<AnalyticsReport['ranking'][number]>(11).fill(ranking[0]!))
  expect(eleven[10]!.color).toBe(eleven[0]!.color)
})
