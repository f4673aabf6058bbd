/*
 * Checks the curve functions on a small plot with three points, whose middle one touches the top.
 */
import { expect, test } from 'vitest'
import { areaUnder, nearestPoint, placeAmounts, smoothPath } from './curve'

const PLOT = { left: 12, right: 308, top: 20, bottom: 108 }
const points = placeAmounts([0, 100, 0], PLOT, [0, 100])

test('the curve never leaves the heights of its two ends, and its area reaches the floor', () => {
  const line = smoothPath(points)
  expect(line).toBe('M 12.0 108.0 C 35.7,93.9 112.6,20.0 160.0,20.0 C 207.4,20.0 284.3,93.9 308.0,108.0')
  expect(areaUnder(points, line, 115)).toBe(`${line} L 308.0 115 L 12.0 115 Z`)
  expect(areaUnder([], '', 115)).toBe('')

  // Takes the number behind each comma, the height of a control or end point. None may exceed 108,
  // the bottom of the plot.
  const heights = [...smoothPath(placeAmounts([0, 100, 0, 0, 0], PLOT, [0, 100])).matchAll(/,([\d.]+)/g)]
  expect(Math.max(...heights.map(([, y]) => Number(y)))).toBe(108)
})

test('a pointer chooses the point under it, and of two the earlier one', () => {
  const month = placeAmounts(Array<number>(31).fill(1), PLOT, [0, 1])
  expect(month.map(({ x }) => nearestPoint(month, x))).toEqual(month.map((_, index) => index))
  // The points lie at 12, 160 and 308. A pointer at 86 is 74 away from the first two, so the
  // earlier wins; at 87 the second is nearer.
  expect([-50, 86, 87, 400].map((x) => nearestPoint(points, x))).toEqual([0, 0, 1, 2])
})
