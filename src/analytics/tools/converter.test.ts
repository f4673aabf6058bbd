/*
 * Checks the converter's texts and keys against the offline rates, and which received rates are
 * accepted.
 */
import { expect, test } from 'vitest'
import { OFFLINE_RATES, readRates } from '@/ledger/exchange-rates'
import { convertedAmountText, inverseRateText, typeAmount, type ConverterKey } from './converter'

// Yen and won are shown without decimals. A lone point counts as an amount of 0.
test.each([
  ['100', 'CNY', 'USD', '13.88'],
  ['100', 'CNY', 'EUR', '12.82'],
  ['100', 'CNY', 'HKD', '108.70'],
  ['100', 'CNY', 'JPY', '2,083'],
  ['100', 'CNY', 'KRW', '18,868'],
  ['100', 'USD', 'CNY', '720.46'],
  ['100', 'USD', 'EUR', '92.36'],
  ['100', 'USD', 'JPY', '15,009'],
  ['.', 'CNY', 'USD', '0.00'],
])('%s %s are %s %s', (amount, base, code, text) => {
  expect(convertedAmountText(OFFLINE_RATES, amount, base, code)).toBe(text)
})

test('what one unit costs, and a rate that cannot be', () => {
  expect(['USD', 'JPY', 'KRW'].map((code) => inverseRateText(OFFLINE_RATES, code))).toEqual([
    '7.2046',
    '0.0480',
    '0.0053',
  ])
  // Zero, text and NaN are dropped one by one; when no rate is left the answer is undefined rather
  // than an empty table.
  expect(readRates({ USD: 0, EUR: 0.13, JPY: '21', KRW: Number.NaN })).toEqual({ EUR: 0.13 })
  expect([readRates({ USD: 0 }), readRates(null), readRates('x')]).toEqual([undefined, undefined, undefined])
})

test.each([
  ['100', 'AC 5', '5'],
  ['100', 'AC 00', '0'],
  ['100', 'DEL DEL DEL', '0'],
  ['100', '. .', '100.'],
  ['100', '+100', '200'],
  ['12.5', '+100', '112.5'],
  ['1234567890', '1 00 .', '1234567890'],
])('%s with the keys %s is %s', (text, keys, typed) => {
  // The keys are pressed in turn, each on the text the last one left. The ten digits of the last
  // case are full, so none of its keys changes them.
  expect((keys.split(' ') as ConverterKey[]).reduce(typeAmount, text)).toBe(typed)
})
