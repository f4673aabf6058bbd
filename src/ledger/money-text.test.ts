import { expect, test } from 'vitest'
import { entryAmountText, moneyText } from './money-text'

test.each([
  [{ amount: 12800, amount_minor: 1280000 }, '12,800.00'],
  [{ amount: '0.05' }, '0.05'],
  [{ amount: '16.5' }, '16.50'],
  [{ amount: '6,500.00' }, '6,500.00'],
  [{ amount: 9e15, amount_minor: Number.MAX_SAFE_INTEGER }, '90,071,992,547,409.91'],
  [{ amount: 1234, amount_minor: 1234, currency: 'JPY' }, '1,234'],
  [{ amount: '1234.5', currency: 'KWD' }, '1,234.500'],
  [{ amount: '1234567', currency: 'XYZ' }, '1,234,567.00'],
])('the record %o reads %s', (record, text) => {
  expect(entryAmountText(record)).toBe(text)
})

test('a total has the digits of its currency', () => {
  expect([moneyText(1234.5), moneyText(1234, 'JPY'), moneyText(undefined)]).toEqual([
    '1,234.50',
    '1,234',
    '0.00',
  ])
})
