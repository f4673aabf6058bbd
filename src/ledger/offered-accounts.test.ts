/*
 * Checks which accounts are offered for a new record and which of them is chosen at first. Both
 * steps take the person's preferences, and the second works on the list that it is given.
 */
import { expect, test } from 'vitest'
import { defaultAccount, offeredAccounts } from './offered-accounts'
import type { AccountRow } from './types'

/**
 * The name defaults to the id, so a plain list of ids also exercises the rules that look at names.
 */
const account = (id: string, name = id, others: Partial<AccountRow> = {}): AccountRow => ({
  id,
  name,
  ...others,
})
const idsOf = (accounts: AccountRow[]) => accounts.map(({ id }) => id)

test('debts and hidden accounts are not offered, unless nothing else is left', () => {
  const accounts = [
    account('现金'),
    account('支付宝'),
    account('老王', '老王', { group_type: 'receivable' }),
    account('欠款', '欠款 (装修)'),
  ]
  expect(idsOf(offeredAccounts(accounts, {}))).toEqual(['现金', '支付宝'])
  expect(idsOf(offeredAccounts(accounts, { hidden_account_ids: ['现金'] }))).toEqual(['支付宝'])
  // Hiding both everyday accounts would leave an empty list, so the hiding is ignored as a whole.
  expect(idsOf(offeredAccounts(accounts, { hidden_account_ids: '["现金","支付宝"]' }))).toEqual([
    '现金',
    '支付宝',
  ])
  expect(idsOf(offeredAccounts(accounts, { hidden_account_ids: '坏了' }))).toEqual(['现金', '支付宝'])
})

// The rules rank before the position in the list: the big bank wins although it stands second. In
// the last but one row the preference is for income, so an expense ignores it.
test.each([
  ['the preferred one', ['a', '招商银行'], { default_expense_account_id: 'a' }, 'a'],
  ['the one of the salary', ['建行', '工资卡'], { default_expense_account_id: 'gone' }, '工资卡'],
  ['the big bank', ['微信', '建设银行'], {}, '建设银行'],
  ['the purse of the phone', ['现金', '微信'], {}, '微信'],
  ['the first', ['现金', '支付宝'], { default_income_account_id: '支付宝' }, '现金'],
  ['none', [], {}, undefined],
])('an expense is paid from %s', (_, ids, preferences, expected) => {
  const offered = ids.map((id) => account(id))
  expect(defaultAccount(offered, 'EXPENSE', preferences)?.id).toBe(expected)
})

// The name that stands for no account beats an id that is on offer, but only for income.
test('whoever wants no account for income gets none, and still pays from one', () => {
  const preferences = { default_income_account_name: '不关联账户', default_income_account_id: '工资卡' }
  const chosen = (type: 'INCOME' | 'EXPENSE') => defaultAccount([account('工资卡')], type, preferences)?.id
  expect([chosen('INCOME'), chosen('EXPENSE')]).toEqual([undefined, '工资卡'])
})
