import { expect, test } from 'vitest'
import { evaluateAmountExpression } from './amount-expression'

const INCOMPLETE = '请输入完整的加减金额表达式'

test.each([
  ['0.1+0.2', 'CNY', '0.30'],
  ['12.5+3-1', 'CNY', '14.50'],
  ['0.125', 'CNY', '0.13'],
  ['-0.125', 'CNY', '-0.13'],
  ['1.005+0', 'CNY', '1.01'],
  ['7.+2', 'CNY', '9.00'],
  ['10-10', 'CNY', '0.00'],
  ['10.5', 'JPY', '11'],
  ['0.0004+0.0001', 'KWD', '0.001'],
  ['90071992547409.91+0', 'CNY', '90071992547409.91'],
])('%s in %s is %s', (typed, currency, result) => {
  expect(evaluateAmountExpression(typed, currency)).toBe(result)
})

test.each([
  ['', INCOMPLETE],
  ['12+', INCOMPLETE],
  ['1++2', INCOMPLETE],
  ['1 + 2', INCOMPLETE],
  ['2*3', INCOMPLETE],
  ['.5', INCOMPLETE],
  ['1'.repeat(257), INCOMPLETE],
  [`0.${'1'.repeat(33)}`, '金额小数过长'],
  ['90071992547409.91+0.01', '金额超出安全范围'],
])('%s is refused: %s', (typed, message) => {
  expect(() => evaluateAmountExpression(typed)).toThrow(message)
})
