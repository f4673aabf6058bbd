import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import { fetchBudgetSummary, getLocalBudgetSummary } from '@/link/budgets/budgets'
import BudgetHint from './BudgetHint.vue'

vi.mock('@/link/budgets/budgets')

function hintFor(currency: string, total_budget: number, spent: number, percent: number) {
  const food = {
    category_name: '餐饮',
    total_budget,
    remaining: total_budget - spent,
    percent,
    is_overspent: total_budget > 0 && spent > total_budget,
  }
  const summary = { currency, category_status_map: { food } } as unknown as BudgetSummary
  vi.mocked(getLocalBudgetSummary).mockReturnValue(summary)
  vi.mocked(fetchBudgetSummary).mockResolvedValue(summary)
  return mount(BudgetHint, { props: { categoryId: 'food' } }).text()
}

test.each([
  ['CNY', 1000, 899, 89.9, ''],
  ['CNY', 1000, 900, 90, '⚡ 本月「餐饮」预算仅剩 ¥100.00 (已达 90%)限额 ¥1,000.00'],
  ['JPY', 1000, 2500, 250, '⚠️ 本月「餐饮」预算已超支 ¥1,500限额 ¥1,000'],
  ['KWD', 0.5, 0.504, 100.8, '⚠️ 本月「餐饮」预算已超支 KWD 0.004限额 KWD 0.500'],
  ['CNY', 0, 5, 100, '⚠️ 本月「餐饮」预算已超支 ¥5.00限额 ¥0.00'],
])('in %s, of %d there were %d spent', (currency, total, spent, percent, hint) => {
  expect(hintFor(currency, total, spent, percent)).toBe(hint)
})
