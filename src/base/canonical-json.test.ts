/*
 * Pins the exact text that `canonicalJson` writes and which pairs `deepEqual` takes for equal.
 */
import { expect, test } from 'vitest'
import { canonicalJson } from './canonical-json'
import { deepEqual } from './deep-equal'

// An object lists key 9 before 10, but sorted as text "10" comes first. In a list, undefined
// becomes null, so later items keep their places.
test.each([
  [{ b: 1, a: { d: [2, 1], c: null }, e: undefined }, '{"a":{"c":null,"d":[2,1]},"b":1}'],
  [{ 10: 'x', 9: 'y', 午: '"\n' }, '{"10":"x","9":"y","午":"\\"\\n"}'],
  [[undefined, [], {}, true], '[null,[],{},true]'],
  ['text', '"text"'],
])('%o is written as %s', (value, text) => {
  expect(canonicalJson(value)).toBe(text)
})

// Unlike in canonical JSON, a member that is undefined still counts as a name.
test.each([
  [{ a: [1, { b: null }] }, { a: [1, { b: null }] }, true],
  [{ a: 1, b: 2 }, { b: 2, a: 1 }, true],
  [{ a: 1 }, { a: 1, b: undefined }, false],
  [{ a: undefined }, { b: undefined }, false],
  [{ a: 1 }, { a: '1' }, false],
  [[1, 2], [2, 1], false],
  [[], {}, false],
  [null, {}, false],
  [NaN, NaN, true],
])('%o and %o: equal is %s', (a, b, equal) => {
  expect(deepEqual(a, b)).toBe(equal)
})
