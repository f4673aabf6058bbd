/*
 * Checks the swipe rule at its limits, in a window 390 wide.
 */
import { expect, test } from 'vitest'
import { swipesAway } from './swipes-away'

// Limits are exact: 100 across, 80 down or 650 ms already fail, while 51 from an edge is enough.
test.each([
  ['across the middle', [250, 130], 0, 400, true],
  ['too short', [250, 150], 0, 400, false],
  ['too slow', [250, 130], 0, 650, false],
  ['on its way down', [250, 130], 80, 400, false],
  ['from the left edge', [80, 131], 0, 400, true],
  ['towards the left edge', [80, 20], 0, 400, false],
  ['from the right edge', [310, 259], 0, 400, true],
])('a swipe %s', (_, [from, to], down, time, closes) => {
  expect(swipesAway({ x: from!, y: 0, time: 0 }, { x: to!, y: down, time }, 390)).toBe(closes)
})
