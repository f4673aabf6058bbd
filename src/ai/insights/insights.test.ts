/*
 * Checks the pure functions behind the insights page with tables of worked figures: costs of
 * bills, overdue dates, searching and sorting, form reading, spending pace and note titles. Days
 * are passed in where they matter, so the results don't depend on when the tests run.
 */
import { expect, test } from 'vitest'
import type { InsightNote } from '@/protocol/insights'
import type { RecurringBill } from '@/protocol/recurring-bills'
import { billForm, readBillForm } from './bill-form'
import { isRecurringBillOverdue, monthlyTotal, shownBills, yearlyTotal } from './bills'
import { insightTitle } from './insight-texts'
import { paceBadge, readPace } from './pace'

const bill = (details: Partial<RecurringBill> = {}): RecurringBill => ({
  id: 'video',
  version: 1,
  merchant_name: '视频会员',
  amount_median: 10,
  cadence: 'MONTHLY',
  next_window: { start: '2027-01-10', end: '2027-01-12' },
  state: 'CONFIRMED',
  created_by_ai: true,
  ...details,
})

// A year is rounded once, not twelve times: 100 a year is 8.33 a month, yet twelve months give 100
// and not 99.96. Yen have no decimals, so 1000 / 12 becomes 83.
test.each([
  ['WEEKLY', 10, 'CNY', 43.3, 519.6],
  ['YEARLY', 100, 'CNY', 8.33, 100],
  ['BIWEEKLY', 50, 'CNY', 108, 1296],
  ['DAILY', 2, 'CNY', 60, 720],
  ['YEARLY', 1000, 'JPY', 83, 1000],
] as const)('%s %d %s are %d a month, and %d a year', (cadence, amount_median, currency, monthly, yearly) => {
  // The paused bill must add nothing to either sum.
  const bills = [bill({ cadence, amount_median }), bill({ state: 'PAUSED' })]
  expect([monthlyTotal(bills, currency), yearlyTotal(bills, currency)]).toEqual([monthly, yearly])
})

// The last expected day itself is not overdue yet. An empty end falls back to the start.
test.each([
  [{}, '2027-01-12', false],
  [{}, '2027-01-13', true],
  [{ next_window: { start: '2027-01-10', end: '' } }, '2027-01-11', true],
  [{ state: 'PAUSED' }, '2027-02-01', false],
  [{ next_window: null }, '2027-02-01', false],
] as const)('the charge of %o is overdue on %s: %s', (details, today, isOverdue) => {
  expect(isRecurringBillOverdue(bill(details), today)).toBe(isOverdue)
})

test('bills are found by name and state, the next charge first, or the largest', () => {
  // `a` has no median and counts with its minimum of 12, which ties with `c`; the stable sort
  // keeps `a` first.
  const bills = [
    bill({ id: 'a', merchant_name: 'iCloud+', amount_median: 0, amount_min: 12 }),
    bill({ id: 'b', state: 'PAUSED', amount_median: 50 }),
    bill({ id: 'c', merchant_name: 'ICLOUD family', amount_median: 12, next_window: null }),
    bill({ id: 'd', amount_median: 5, next_window: { start: '2027-01-09', end: '2027-01-09' } }),
  ]
  const found = (view: object) =>
    shownBills(bills, { filter: 'all', search: '', byAmount: false, ...view }).map(({ id }) => id)
  expect(found({ search: ' icloud' })).toEqual(['a', 'c'])
  expect([found({ filter: 'active' }), found({ filter: 'paused' })]).toEqual([['d', 'a', 'c'], ['b']])
  // By date, `c` has no window and follows the dated ones, while the paused `b` comes last
  // although it has one.
  expect([found({ byAmount: true }), found({})]).toEqual([
    ['b', 'a', 'c', 'd'],
    ['d', 'a', 'c', 'b'],
  ])
})

test('a bill is read as it was typed, and keeps a window of several days that nobody has touched', () => {
  // The comma is dropped and parsing stops at the unit sign, which leaves 1212.5.
  const form = { ...billForm(bill()), amount: '1,212.5元' }
  expect(readBillForm(form, bill())).toMatchObject({ amount: 1212.5, next_window: undefined })
  const day = '2027-02-01'
  expect(readBillForm({ ...form, next_date: day }, bill()).next_window).toEqual({ start: day, end: day })
  expect(() => readBillForm({ ...form, amount: '0' })).toThrow('请输入有效的金额')
})

// On day 10 of 30, 33% of the days are gone. Of 2200, 1000 spent is 45%, 12 points ahead and still
// yellow; of 2000 it is 50%, 17 ahead and red. With a usual month only the totals count: 5700
// against 5600 is 2% more.
test.each([
  [{ daily: 0, projected: 500 }, 10, 30, '🟢 基线平稳'],
  [{ daily: 100, projected: 0 }, 10, 30, '🟢 节奏稳健'],
  [{ daily: 100, projected: 2200 }, 10, 30, '🟡 支出偏快'],
  [{ daily: 100, projected: 2000 }, 10, 30, '🔴 需控预算'],
  // The rent of the first is in every month.
  [{ daily: 650, projected: 5700, usual: 5600 }, 4, 30, '🟢 节奏稳健'],
  [{ daily: 100, projected: 5700, usual: 4000 }, 4, 30, '🔴 需控预算'],
])('the pace %o on day %d of %d is %s', (pace, day, days, badge) => {
  expect(paceBadge(pace, { day, days }).badge).toBe(badge)
})

test('without a rate, the notes tell what a day costs', () => {
  const items: InsightNote[] = [
    { id: '1', kind: 'CASH_FLOW', metrics: { metric: 'cash_flow', current_expense_minor: 0 } },
    { id: '2', kind: 'SPENDING_CHANGE', metrics: { metric: 'expense_total', current_minor: 31_000 } },
  ]
  const today = { day: 10, days: 31 }
  // The cash flow's zero is skipped, so 31,000 minor units over 10 days give 31 a day, and 31 days
  // of that 961.
  expect(readPace({ items }, today, 'CNY')).toEqual({ daily: 31, projected: 961 })
  // A given rate wins, and the notes are not read even though no projection came with it.
  expect(readPace({ items, spending_velocity_daily: 5 }, today, 'CNY')).toEqual({ daily: 5, projected: 0 })
})

test.each([
  ['CATEGORY_SPENDING', { category_name: '餐饮' }, '餐饮支出分析'],
  ['CATEGORY_SPENDING', undefined, '分类支出分析'],
  ['SOMETHING_NEW', undefined, '财务建议'],
])('a note of kind %s without a title is called by its kind', (kind, metrics, title) => {
  expect(insightTitle({ id: '1', kind, metrics })).toBe(title)
})
