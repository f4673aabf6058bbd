/*
 * Tries drags just inside and just outside the limits of distance, time and direction.
 */
import { expect, test } from 'vitest'
import { leavesPage } from './help-swipe'

test.each([
  ['to the right, quickly', 100, 61, 0, 600, true],
  ['too short', 100, 60, 0, 600, false],
  ['too slow', 100, 61, 0, 700, false],
  ['nearly as far down', 100, 100, 90, 300, false],
  ['to the left from the right quarter', 320, -90, 0, 300, true],
  ['to the left from the middle', 280, -90, 0, 300, false],
])('a drag %s', (_, x, right, down, time, leaves) => {
  // On a width of 400 the right quarter begins beyond 300, so 320 counts and 280 doesn't.
  expect(leavesPage({ x, y: 300, time: 0 }, { x: x + right, y: 300 + down, time }, 400)).toBe(leaves)
})
