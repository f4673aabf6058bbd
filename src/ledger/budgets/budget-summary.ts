import type { BudgetRow, FinancialCheckpoint, ProjectionIntent } from '../checkpoint'
import { twoDigits } from '../calendar'
import { sumExact } from '../exact-amounts'
import { budgetAmounts } from './amounts'
import { burnRate, type BurnRate } from './burn-rate'
import {
  categoryStatus,
  describeAddition,
  type BudgetAddition,
  type BudgetCategoryStatus,
} from './category-status'
import { readBudgetPlan } from './config'
import { forecastSpending } from './forecast'
import type { BudgetPeriod, BudgetPeriodType } from './period'
import type { SpendingBetween } from './spending'

export interface BudgetSummary {
  currency: string
  period_type: BudgetPeriodType
  year: number
  month: number | null
  period_label: string
  observed_seq: number
  /** Where the figures come from. */
  coverage: { source: string; seq: number; saved_at: number }
  overall_budget: number
  overall_adjusted: number
  overall_total_budget: number
  overall_spent: number
  overall_remaining: number
  overall_percent: number
  overall_remaining_percent: number
  overall_is_overspent: boolean
  overall_adjustments: BudgetAddition[]
  categories: BudgetCategoryStatus[]
  available_categories: { id: string; name: string; icon_key?: string }[]
  category_status_map: Record<string, BudgetCategoryStatus>
  burn_rate?: BurnRate
}

export function summarizeBudgets(
  checkpoint: FinancialCheckpoint,
  intents: ProjectionIntent[],
  spentBetween: SpendingBetween,
  period: BudgetPeriod,
): BudgetSummary {
  const { currency, seq, saved_at } = checkpoint
  const { type, year, month } = period
  const plan = readBudgetPlan(checkpoint, intents)
  const spending = spentBetween(period.first, period.last)
  const budgets = plan.budgets.filter(
    (budget) => budget.period_type === type && budget.year === year && budget.month === month,
  )
  const additionsTo = (budget?: BudgetRow) =>
    plan.adjustments
      .filter(({ budget_id }) => budget_id === budget?.id)
      .map((adjustment) => describeAddition(adjustment, currency))

  const general = budgets.find(({ category_id }) => category_id === null)
  const overall = budgetAmounts(general, sumExact(spending.values()), currency)
  const categories = budgets.flatMap((budget) => {
    const category = plan.categories.get(budget.category_id ?? '')
    if (!category) return []
    const spent = spending.get(category.id) ?? 0n
    return categoryStatus(budget, category, spent, additionsTo(budget), period, currency)
  })
  const statuses = Object.fromEntries(categories.map((status) => [status.category_id, status]))

  return {
    currency,
    period_type: type,
    year,
    month,
    period_label: month ? `${twoDigits(month)}月总预算` : `${year}年总预算`,
    observed_seq: seq,
    coverage: { source: 'local', seq, saved_at },
    overall_budget: overall.budget_amount,
    overall_adjusted: overall.adjusted_amount,
    overall_total_budget: overall.total_budget,
    overall_spent: overall.spent,
    overall_remaining: overall.remaining,
    overall_percent: overall.percent,
    overall_remaining_percent: overall.remaining_percent,
    overall_is_overspent: overall.is_overspent,
    overall_adjustments: additionsTo(general),
    categories: [...categories].sort(mostPressingFirst),
    available_categories: [...plan.categories.values()]
      .filter((category) => category.type === 'EXPENSE' && !statuses[category.id])
      .map(({ id, name, icon_key }) => ({ id, name, icon_key })),
    category_status_map: statuses,
    burn_rate: burnRate(overall, forecastSpending(period, spentBetween), period, currency),
  }
}

const mostPressingFirst = (a: BudgetCategoryStatus, b: BudgetCategoryStatus) =>
  Number(b.is_overspent) - Number(a.is_overspent) || b.spent - a.spent
