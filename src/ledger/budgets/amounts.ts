import type { BudgetRow } from '../checkpoint'
import { percentOf, showExact } from '../exact-amounts'

/** How a budget stands. Without a budget all but the spending is zero. */
export interface BudgetAmounts {
  budget_amount: number
  adjusted_amount: number
  total_budget: number
  spent: number
  /** Below zero when more was spent than planned. */
  remaining: number
  percent: number
  remaining_percent: number
  is_overspent: boolean
}

export function budgetAmounts(budget: BudgetRow | undefined, spent: bigint, currency: string): BudgetAmounts {
  const planned = BigInt(budget?.amount_minor ?? 0)
  const added = BigInt(budget?.adjusted_minor ?? 0)
  const total = planned + added
  const show = (amount: bigint) => showBudgetAmount(amount, currency)
  const percent = total === 0n && spent > 0n ? 100 : percentOf(spent, total)
  return {
    budget_amount: show(planned),
    adjusted_amount: show(added),
    total_budget: show(total),
    spent: show(spent),
    remaining: show(total - spent),
    percent,
    remaining_percent: total > 0n ? Math.max(0, roundTo(100 - percent, 1)) : 0,
    is_overspent: total > 0n && spent > total,
  }
}

export const showBudgetAmount = (amount: bigint, currency: string) =>
  showExact(amount, currency, '预算合计超出安全范围')

/** Halves go away from zero. */
export function roundTo(value: number, decimals: number): number {
  const scale = 10 ** decimals
  return (Math.sign(value) * Math.round(Math.abs(value) * scale)) / scale || 0
}
