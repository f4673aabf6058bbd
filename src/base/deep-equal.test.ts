/*
 * Checks `deepEqual` on nested records and on maps, sets, dates and patterns, which have no
 * members by name.
 */
import { expect, test } from 'vitest'
import { deepEqual } from './deep-equal'

// The records with `note` and `tag` have equally many names; only the look for the name itself
// tells them apart.
test.each([
  [{ days: [{ sum: 1 }] }, { days: [{ sum: 1 }] }, true],
  [{ sum: 1, note: undefined }, { sum: 1, tag: undefined }, false],
  [[], [], true],
  [{}, {}, true],
  [[], {}, false],
  [new Map([['food', { sum: 1 }]]), new Map([['food', { sum: 1 }]]), true],
  [new Map([['food', { sum: 1 }]]), new Map([['food', { sum: 2 }]]), false],
  [new Set(['food']), new Set(['rent']), false],
  [new Date(5), new Date(5), true],
  [new Date(5), new Date(6), false],
  [new Map(), {}, false],
  [/a/, /b/, false],
])('%o and %o are the same: %s', (one, other, isSame) => {
  expect(deepEqual(one, other)).toBe(isSame)
  // The names come from the first argument, so both orders are tried.
  expect(deepEqual(other, one)).toBe(isSame)
})
