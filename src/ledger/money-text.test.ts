import { expect, test, vi } from 'vitest'
import { entryAmountText, formatAmount, moneyText, ungrouped } from './money-text'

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

test('what has more digits is rounded as one would by hand', () => {
  expect([1.005, -2.675, 1234567.891, 0.1 + 0.2, 1e-7].map((mean) => moneyText(mean))).toEqual([
    '1.01',
    '-2.68',
    '1,234,567.89',
    '0.30',
    '0.00',
  ])
})

// A browser that was just started loads its rules for numbers first, which held up the month on an old phone.
test('a sum is written without the rules of the browser', async () => {
  vi.resetModules()
  const rules = vi.spyOn(Intl, 'NumberFormat')
  const afresh = await import('./money-text')
  expect([12345678.9, -0.05, 1e6].map((sum) => afresh.moneyText(sum))).toEqual([
    '12,345,678.90',
    '-0.05',
    '1,000,000.00',
  ])
  expect(rules).not.toHaveBeenCalled()
  rules.mockRestore()
})

test.each([
  ['12,500.50', '12500.50'],
  ['-1,234,567', '-1234567'],
  ['12500.5', '12500.5'],
  // Commas that stand elsewhere are somebody else's decimals, or a slip: neither is guessed.
  ['12,50', '12,50'],
  ['1234,567', '1234,567'],
])('who types %s means %s', (typed, amount) => {
  expect(ungrouped(typed)).toBe(amount)
})

test.each([
  [1234.5, '1,234.50'],
  ['-3', '-3.00'],
  [-0, '0.00'],
  ['abc', '0.00'],
  [undefined, '0.00'],
])('%s is shown as %s', (value, text) => {
  expect(formatAmount(value)).toBe(text)
})
