import { expect, test } from 'vitest'
import { freeName } from './free-name'

test.each([
  [false, '', [], '招商银行'],
  [true, '', ['招商银行'], '招商银行信用卡'],
  [false, '0750', ['招商银行'], '招商银行 0750'],
  [true, '0750', ['招商银行', '招商银行信用卡'], '招商银行 0750'],
  [false, '', ['招商银行'], '招商银行 2'],
  [false, '', ['招商银行 2', '招商银行'], '招商银行 3'],
])('a card (credit: %s, digits: "%s") beside %j is called %s', (isCredit, lastDigits, taken, name) => {
  expect(freeName('招商银行', { isCredit, lastDigits }, taken)).toBe(name)
})
