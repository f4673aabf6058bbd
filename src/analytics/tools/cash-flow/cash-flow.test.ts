/*
 * Checks the monthly cash projection: rounding and growth, amounts far beyond ordinary numbers,
 * each refusal with its sentence, and the reading of growth percentages. One shared scenario
 * serves the projection tests, and each test replaces just the fields it is about.
 */
import { expect, test } from 'vitest'
import { parseGrowthPercent, projectCashFlow, type CashFlowScenario } from './cash-flow'

const SCENARIO: CashFlowScenario = {
  startMonth: '2025-11',
  months: 14,
  initialBalance: '500.00',
  monthlyIncome: '100.01',
  monthlyExpense: '120.00',
  yearlyIncomeGrowthBp: 5000,
  yearlyExpenseGrowthBp: -1000,
  reserve: '300.00',
  events: [
    { month: '2026-01', amount: '250.00', type: 'EXPENSE', label: '保险' },
    { month: '2026-01', amount: '50.5', type: 'INCOME', label: '' },
  ],
}

test('cash is reckoned to the cent, and grows from the thirteenth month on', () => {
  const { rows, ...result } = projectCashFlow(SCENARIO)
  const shown = rows.map(({ month, income, expense, closing }) => [month, income, expense, closing].join(' '))
  expect(shown[0]).toBe('2025-11 100.01 120.00 480.01')
  expect(shown[2]).toBe('2026-01 150.51 370.00 240.53')
  expect(shown[12]).toBe('2026-11 150.02 108.00 102.64')
  expect(shown[13]).toBe('2026-12 150.02 108.00 144.66')
  expect(result).toMatchObject({ minimumBalance: '60.62', finalBalance: '144.66', firstShortfall: '2026-01' })
})

test('fifty years of amounts that outgrow every number stay exact', () => {
  const { rows, finalBalance } = projectCashFlow({
    ...SCENARIO,
    months: 600,
    monthlyIncome: '1.00',
    monthlyExpense: '1.00',
    yearlyIncomeGrowthBp: 100_000,
    yearlyExpenseGrowthBp: 100_000,
    events: [],
  })
  // Income and expense grow alike, so the balance stays at 500.00 and never meets its limit while
  // the amounts pass fifty digits.
  expect([rows.length, rows.at(-1)!.income.length > 50, finalBalance]).toEqual([600, true, '500.00'])
})

test.each<[string, Partial<CashFlowScenario>]>([
  ['月份格式应为 YYYY-MM', { startMonth: '2025-13' }],
  ['推演范围应为 1 至 600 个月', { months: 601 }],
  ['年增长率应在', { yearlyIncomeGrowthBp: 100_001 }],
  ['最多 200 项', { events: Array(201).fill(SCENARIO.events[0]) }],
  ['金额请使用普通十进制', { monthlyIncome: '-20.00' }],
  ['金额请使用普通十进制', { reserve: '1e3' }],
  ['必须在推演月份范围内', { events: [{ ...SCENARIO.events[0]!, month: '2027-01' }] }],
  ['超过安全范围', { initialBalance: '90071992547409.91', monthlyIncome: '200.00', events: [] }],
])('%s', (sentence, change) => {
  // The fourteen months end with 2026-12, so an event in 2027-01 lies one month too late.
  expect(() => projectCashFlow({ ...SCENARIO, ...change })).toThrow(sentence)
})

// The last case also tells 0 from -0, because toBe compares as Object.is does.
test.each([
  ['3.5', 350],
  ['-2', -200],
  ['0.05', 5],
  ['-0', 0],
])('%s percent are %i', (text, growth) => expect(parseGrowthPercent(text)).toBe(growth))

test.each(['3.456', ' 3', '+3', ''])('"%s" is no growth', (text) => {
  expect(() => parseGrowthPercent(text)).toThrow('增长率最多两位小数')
})
