import { expect, test, vi } from 'vitest'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { nextCycleStartDate } from '@/link/plans/due-dates'
import type { ScheduledPlan } from '@/protocol/scheduled-plans'
import {
  changeType,
  completePlan,
  copyPlan,
  findProblem,
  isEligibleAccount,
  newPlan,
  replacePlan,
} from './plan-form'

const categories: CategoryRow[] = [
  { id: 'food', name: '餐饮', type: 'EXPENSE' },
  { id: 'other', name: '其他', type: 'EXPENSE' },
  { id: 'pay', name: '工资', type: 'INCOME' },
  { id: 'extra', name: '其他', type: 'INCOME' },
]
const choices = { categories, accounts: [{ id: 'card', name: '银行卡' }] }

const rent = (fields: Partial<ScheduledPlan> = {}): ScheduledPlan => ({
  ...newPlan(choices),
  id: 'rent',
  title: '房租',
  dayOfCycle: 5,
  start_date: '2024-01-01',
  ...fields,
})

test.each<[string | undefined, Partial<ScheduledPlan>, string?]>([
  [undefined, {}],
  ['请输入计划名称', { title: '  ' }],
  ['请输入有效金额', { amount: '' }],
  ['请输入有效金额', { amount: '-5' }],
  ['请选择有效的分类和账户', { category_id: 'gone' }],
  ['请选择有效的分类和账户', { type: 'INCOME' }],
  ['请选择有效的分类和账户', { account_id: undefined }],
  ['金额最多支持 2 位小数', { amount: '12.345' }],
  [undefined, { amount: '12.340' }],
  ['金额必须为有限正数，不能使用科学计数法', { amount: 'abc' }],
  ['金额最多支持 0 位小数', { amount: '100.5' }, 'JPY'],
  [undefined, { amount: '100.0' }, 'JPY'],
  ['每月日期须为 1–31', { dayOfCycle: '' }],
  ['每周日期须为 1–7', { cycle: 'WEEKLY', dayOfCycle: 31 }],
])('says %s of a plan with %o', (message, fields, currency = 'CNY') => {
  expect(findProblem(rent(fields), choices, currency)?.[0]).toBe(message)
})

test('an edit moves the start only when the rhythm changes, and never another plan', () => {
  const plans = [rent({ id: 'first' }), rent(), rent({ id: 'last' })]
  const start = (fields: Partial<ScheduledPlan>) => replacePlan(plans, rent(fields))[1]!.start_date
  expect(start({ title: '新房租', amount: '5000', dayOfCycle: '5' })).toBe('2024-01-01')
  expect(start({ dayOfCycle: 6 })).toBe(nextCycleStartDate(rent()))
  expect(start({ cycle: 'DAILY' })).toBe(nextCycleStartDate(rent()))
  expect(replacePlan(plans, rent({ id: 'deleted elsewhere' }))).toEqual(plans)
})

test('a month that is booked stays so, however often the rhythm changes in it', () => {
  vi.useFakeTimers({ now: new Date('2024-05-08T12:00:00+08:00') })
  const [weekly] = replacePlan([rent()], rent({ cycle: 'WEEKLY' }))
  const [daily] = replacePlan([weekly!], { ...weekly!, cycle: 'DAILY' })
  expect(daily!.start_date).toBe('2024-06-01')
  vi.useRealTimers()
})

test('the category follows the side, by name if it can', () => {
  const plan = rent({ category: '其他', category_id: 'other' })
  changeType(plan, 'INCOME', categories)
  expect(plan).toMatchObject({ type: 'INCOME', category: '其他', category_id: 'extra' })
  changeType(plan, 'EXPENSE', categories.slice(0, 1))
  expect(plan).toMatchObject({ category: '餐饮', category_id: 'food' })
})

test('a plan that knows only names gets the ids when there is no doubt, and the names of its ids when saved', () => {
  const named = rent({ category: '餐饮', category_id: undefined, account: '现金', account_id: undefined })
  expect(copyPlan(named, choices)).toMatchObject({ category_id: 'food', account_id: undefined })
  const chosen = { ...named, category_id: 'other', account_id: 'card' }
  expect(completePlan(chosen, choices, 'home')).toMatchObject({
    category: '其他',
    account: '银行卡',
    book_id: 'home',
  })
})

test.each<[boolean, Partial<AccountRow>]>([
  [true, {}],
  [false, { group_type: 'receivable' }],
  [false, { type: 'LEND' }],
  [false, { name: '小王欠款' }],
  [false, { sub_title: '借入' }],
])('%s: an account with %o pays', (eligible, fields) => {
  expect(isEligibleAccount({ id: 'a', name: '现金', ...fields })).toBe(eligible)
})
