/*
 * Runs the readers and writers of money over tables of inputs and expected results. In the reading
 * tables, text as the expected result stands for a refusal with that message, and a number for the
 * exact minor units. The tests go from single amounts and balances through formatting to
 * ten-thousandths, in which records of different currencies and month summaries are added.
 */
import { expect, test } from 'vitest'
import {
  currencyExponent,
  formatMinorTotal,
  formatMinorUnits,
  parseBalanceMinor,
  sumMonthlySummaries,
  tenThousandthsToNumber,
  toMinorUnits,
  toTenThousandths,
} from './money'

const LARGEST = Number.MAX_SAFE_INTEGER
const NOT_DECIMAL = '金额必须为有限正数，不能使用科学计数法'
const OUT_OF_RANGE = '金额必须大于零且在安全范围内'

// Only digits that would be lost are refused: 12.500 has a mere zero beyond two places and gives
// 1250, while 12.505 would lose its 5. As a double, 0.1 + 0.7 is 0.7999999999999999, so it fails
// in the same way.
test.each([
  ['12.', 'CNY', 1200],
  [' +7 ', 'CNY', 700],
  ['12.500', 'CNY', 1250],
  [0.1 + 0.7, 'CNY', '金额最多支持 2 位小数'],
  [19.99, 'CNY', 1999],
  ['12.505', 'CNY', '金额最多支持 2 位小数'],
  ['0.00', 'CNY', OUT_OF_RANGE],
  [0, 'CNY', OUT_OF_RANGE],
  ['1e3', 'CNY', NOT_DECIMAL],
  [1e21, 'CNY', NOT_DECIMAL],
  ['.5', 'CNY', NOT_DECIMAL],
  ['1,000', 'CNY', NOT_DECIMAL],
  ['-1', 'CNY', NOT_DECIMAL],
  ['1'.repeat(129), 'CNY', NOT_DECIMAL],
  [null, 'CNY', '金额必须为有效十进制数'],
  ['1.234', 'KWD', 1234],
  ['0.0007', 'CLF', 7],
  [String(LARGEST), 'JPY', LARGEST],
  ['9007199254740992', 'JPY', OUT_OF_RANGE],
  ['1', 'XYZ', '不支持的币种，请核对账本币种'],
  ['1', 'cny', '不支持的币种，请核对账本币种'],
  ['1', 'constructor', '不支持的币种，请核对账本币种'],
])('the amount %s in %s reads as %s', (amount, currency, result) => {
  if (typeof result === 'string') expect(() => toMinorUnits(amount, currency)).toThrow(result)
  else expect(toMinorUnits(amount, currency)).toBe(result)
})

// toBe tells 0 from -0, so the row -0.00 also demands that zero is never negated.
test.each([
  ['-0.00', 0],
  ['-12.3', -1230],
  [-5, -500],
  [' 8.80 ', 880],
  ['0.001', '金额最多支持 2 位小数'],
  ['abc', '余额必须为完整十进制数，不能使用科学计数法'],
  ['--1', '余额必须为完整十进制数，不能使用科学计数法'],
  [undefined, '余额必须为有效十进制数'],
])('the balance %s reads as %s', (balance, result) => {
  if (typeof result === 'string') expect(() => parseBalanceMinor(balance)).toThrow(result)
  else expect(parseBalanceMinor(balance)).toBe(result)
})

test.each([
  [-5, 'CNY', '-0.05'],
  [0, 'CNY', '0.00'],
  [5, 'JPY', '5'],
  [1234, 'KWD', '1.234'],
  [7, 'CLF', '0.0007'],
  [-LARGEST, 'CNY', '-90071992547409.91'],
])('%i minor units of %s are written as %s', (minor, currency, text) => {
  expect(formatMinorUnits(minor, currency)).toBe(text)
  // Reading the text back must give the same number, for zero and negative amounts too.
  expect(parseBalanceMinor(text, currency)).toBe(minor)
})

test('a total may leave the safe range, a single amount may not', () => {
  expect(formatMinorTotal(BigInt(LARGEST) * 3n, 'CNY')).toBe('270215977642229.73')
  expect(() => formatMinorUnits(LARGEST + 1)).toThrow('整数金额超出安全范围')
  expect(() => formatMinorUnits(1.5)).toThrow('整数金额超出安全范围')
})

test('currencies have the digits of their smallest unit', () => {
  expect(['VND', 'CNY', 'TND', 'CLF'].map(currencyExponent)).toEqual([0, 2, 3, 4])
})

// Twelve JPY are 12 * 10,000 in either case of the code, and an unknown code counts with two
// digits: 5 * 100. The LARGEST row leaves the safe range when multiplied, so its product needs
// BigInt.
test.each([
  [{ amount_minor: 12, amount: 12, currency: 'JPY' }, 120_000n],
  [{ amount_minor: 12, amount: 12, currency: 'jpy' }, 120_000n],
  [{ amount_minor: 5, amount: 0.05, currency: 'XYZ' }, 500n],
  [{ amount_minor: LARGEST, amount: 0 }, BigInt(LARGEST) * 100n],
  [{ amount: '-0.5' }, -5000n],
  [{ amount: 1.23456 }, 12346n],
  [{ amount: '' }, 0n],
])('%o counts as %i ten-thousandths', (record, result) => {
  expect(toTenThousandths(record)).toBe(result)
})

test('month summaries add up exactly', () => {
  const rows = [0.1, 0.2, 0.3].map((value) => ({
    month_income: value,
    month_expense: 0,
    month_balance: -value,
  }))
  // Added as doubles, the three incomes give 0.6000000000000001; as 1000 + 2000 + 3000
  // ten-thousandths they give 0.6.
  expect(sumMonthlySummaries(rows)).toEqual({ income: 0.6, expense: 0, balance: -0.6 })
  expect(tenThousandthsToNumber(12_345n)).toBe(1.2345)
  expect(tenThousandthsToNumber(461_829_812_207_594_200n)).toBe(46_182_981_220_759.42)
  const broken = { month_income: '1', month_expense: 0, month_balance: 0 } as any
  expect(() => sumMonthlySummaries([broken])).toThrow('账单汇总金额不完整')
})
