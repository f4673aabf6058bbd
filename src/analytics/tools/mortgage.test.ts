/*
 * Checks mortgage totals and single months of the schedule for both repayment methods, and the
 * edge cases of no loan and no interest. The form borrows 100 and 50 in units of 10,000 yuan over
 * 30 years.
 */
import { expect, test } from 'vitest'
import { formatAmount } from '@/ledger/money-text'
import { scheduleMortgage, summarizeMortgage, type MortgageForm } from './mortgage'

const FORM: MortgageForm = {
  kind: 'COMMERCIAL',
  method: 'EQUAL_INSTALLMENT',
  commercialAmount: 100,
  commercialRate: 3.15,
  fundAmount: 50,
  fundRate: 2.85,
  years: 30,
}

/**
 * Formats the values in the order of their fields, so the expected texts depend on the order in
 * which summary and row objects are built.
 */
const show = (values: object) => Object.values(values).map(formatAmount)

test.each([
  ['COMMERCIAL', 'EQUAL_INSTALLMENT', '4,297.37 0.00 100.00 54.71 154.71'],
  ['COMMERCIAL', 'EQUAL_PRINCIPAL', '5,402.78 7.29 100.00 47.38 147.38'],
  ['FUND', 'EQUAL_INSTALLMENT', '2,067.79 0.00 50.00 24.44 74.44'],
  ['FUND', 'EQUAL_PRINCIPAL', '2,576.39 3.30 50.00 21.43 71.43'],
  ['COMBINED', 'EQUAL_INSTALLMENT', '6,365.16 0.00 150.00 79.15 229.15'],
  ['COMBINED', 'EQUAL_PRINCIPAL', '7,979.17 10.59 150.00 68.82 218.82'],
] as const)('%s with %s', (kind, method, figures) => {
  expect(show(summarizeMortgage({ ...FORM, kind, method })).join(' ')).toBe(figures)
})

test.each([
  ['EQUAL_INSTALLMENT', 1, '1.00 4,297.37 1,672.37 2,625.00'],
  ['EQUAL_INSTALLMENT', 12, '12.00 4,297.37 1,721.30 2,576.07'],
  ['EQUAL_PRINCIPAL', 1, '1.00 5,402.78 2,777.78 2,625.00'],
  ['EQUAL_PRINCIPAL', 12, '12.00 5,322.57 2,777.78 2,544.79'],
] as const)('%s in month %i', (method, month, figures) => {
  // The remaining debt is set apart because it is in yuan, while the expected figures are in
  // 10,000 yuan. Even the month is formatted as an amount, hence "12.00".
  const { remaining, ...row } = scheduleMortgage({ ...FORM, method })[month - 1]!
  expect(show(row).join(' ')).toBe(figures)
  const owed = { EQUAL_INSTALLMENT: ['99.83', '97.96'], EQUAL_PRINCIPAL: ['99.72', '96.67'] }[method]
  expect(formatAmount(remaining / 10_000)).toBe(owed[month === 1 ? 0 : 1])
})

test('nothing borrowed costs nothing, and a loan without interest is paid back in equal parts', () => {
  expect(show(summarizeMortgage({ ...FORM, commercialAmount: '' }))).toEqual(Array(5).fill('0.00'))
  // An empty rate counts as 0, so 1,000,000 yuan over 360 months cost 2,777.78 each.
  const free = { ...FORM, commercialRate: '' as const }
  expect(show(summarizeMortgage(free))).toEqual(['2,777.78', '0.00', '100.00', '0.00', '100.00'])
  expect(formatAmount(scheduleMortgage(free)[0]!.interest)).toBe('0.00')
})
