import { expect, test } from 'vitest'
import { evaluateAmountExpression } from '@/ledger/amount-expression'
import { hasOperator, isAmountKey, pressAmountKey, type AmountKey } from './amount-keys'

/** `<` stands for the backspace key. */
const type = (keys: string) =>
  [...keys].reduce((text, key) => pressAmountKey(text, key === '<' ? 'Backspace' : (key as AmountKey)), '')

test.each([
  ['05', '5'],
  ['00', '0'],
  ['.5', '0.5'],
  ['1..5', '1.5'],
  ['1.5+2.5.', '1.5+2.5'],
  ['5+-3', '5-3'],
  ['+-5', '5'],
  ['5+.', '5+.'],
  ['5+3<<', '5'],
  ['5<<', ''],
])('the keys %s leave "%s"', (keys, text) => {
  expect(type(keys)).toBe(text)
})

test.each([
  ['5+3', 'CNY', '8.00'],
  ['12.345', 'CNY', '12.35'],
  ['7.+2', 'CNY', '9.00'],
  ['10.5', 'JPY', '11'],
])('the keys %s in %s come to %s', (keys, currency, result) => {
  expect(evaluateAmountExpression(type(keys), currency)).toBe(result)
})

test('a result below zero has been worked out', () => {
  expect(['5-8', '-3.00', '-3.00+4'].map(hasOperator)).toEqual([true, false, true])
})

test('only the keys of the amount count as such', () => {
  const keys = ['7', '.', '-', 'Backspace', 'Enter', 'F1', '=', '12', 'a', ' ']
  expect(keys.filter(isAmountKey)).toEqual(['7', '.', '-', 'Backspace'])
})
