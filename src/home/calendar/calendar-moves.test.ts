import { expect, test } from 'vitest'
import { dayIn, daysAfter, readSwipe, shortAmount } from './calendar-moves'

test.each([
  [2027, 2, '2027-02-28'],
  [2028, 2, '2028-02-29'],
  [2027, 4, '2027-04-30'],
  [2027, 12, '2027-12-31'],
])('the 31st becomes in %i-%i the %s', (year, month, date) => {
  expect(dayIn({ year, month }, '2027-01-31')).toBe(date)
})

test('a week leads over the end of a month, also when the clocks change', () => {
  expect([daysAfter('2027-05-28', 7), daysAfter('2027-03-02', -7), daysAfter('2027-03-25', 7)]).toEqual([
    '2027-06-04',
    '2027-02-23',
    '2027-04-01',
  ])
})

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
