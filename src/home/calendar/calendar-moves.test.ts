/*
 * Tables of drags and amounts pin down where readSwipe draws its limits and how shortAmount rounds
 * and picks its unit.
 */
import { expect, test } from 'vitest'
import { readSwipe, shortAmount } from './calendar-moves'

// 36 passes a finger's limit of 35 but not a mouse's 40, and 40 by 38 is too slanted for either
// direction.
test.each([
  [-36, 10, false, 'next'],
  [36, -10, false, 'previous'],
  [-36, 10, true, undefined],
  [10, -31, false, 'week'],
  [10, 36, true, 'month'],
  [40, 38, false, undefined],
  [3, 2, false, undefined],
])('a drag by %i, %i (mouse: %s) means %s', (right, down, byMouse, meaning) => {
  expect(readSwipe(right, down, byMouse)).toBe(meaning)
})

test.each([
  [12_000, '1.2万'],
  [10_000, '1万'],
  [15_000, '1.5万'],
  [1_234_567_890.12, '12.3亿'],
  [300, '300'],
  [12.96, '13'],
  [75.84, '75.8'],
])('%d fits into a cell as %s', (amount, text) => {
  expect(shortAmount(amount)).toBe(text)
})
