import { expect, test } from 'vitest'
import { isNothing, normalizeBudgetAmount } from './budget-amount'

test.each([
  [500, 'CNY', '500.00'],
  [' +0012.300 ', 'CNY', '12.30'],
  ['0.', 'CNY', '0.00'],
  ['00', 'JPY', '0'],
  ['1.234', 'KWD', '1.234'],
])('%s in %s is sent as %s', (typed, currency, sent) => {
  expect(normalizeBudgetAmount(typed, currency)).toBe(sent)
})

test.each(['', '-5', '1e3', '1,000', '12.345', 'abc'])('"%s" is refused with a reason', (typed) => {
  expect(() => normalizeBudgetAmount(typed, 'CNY')).toThrow(/^金额/)
})

test('only what is surely nothing can not be confirmed', () => {
  expect(['', ' ', 0, '0.00', '-1'].every(isNothing)).toBe(true)
  expect(['abc', '0.01', 200].some(isNothing)).toBe(false)
})
