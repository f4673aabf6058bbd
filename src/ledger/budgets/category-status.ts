import { chinaDateParts, twoDigits } from '../calendar'
import type { BudgetAdjustment, BudgetRow } from '../checkpoint'
import type { CategoryRow } from '../types'
import { budgetAmounts, roundTo, showBudgetAmount, type BudgetAmounts } from './amounts'
import type { BudgetPeriod } from './period'

export interface BudgetCategoryStatus extends BudgetAmounts {
  budget_id: string
  category_id: string
  category_name: string
  category_icon?: string
  /** 1 when the spending keeps step with the days. */
  pacing_ratio: number
  status: 'OVERSPENT' | 'WARNING' | 'HEALTHY'
  status_label: string
  status_color: string
  adjustments: BudgetAddition[]
}

export interface BudgetAddition {
  id: string
  delta: number
  reason: string
  created_at: string
}

const LOOKS = {
  OVERSPENT: { status_label: '已超支', status_color: 'rose' },
  WARNING: { status_label: '预警', status_color: 'amber' },
  HEALTHY: { status_label: '正常', status_color: 'emerald' },
}

export function categoryStatus(
  budget: BudgetRow,
  category: CategoryRow,
  spent: bigint,
  adjustments: BudgetAddition[],
  period: BudgetPeriod,
  currency: string,
): BudgetCategoryStatus {
  const amounts = budgetAmounts(budget, spent, currency)
  const pacing_ratio = pacingRatio(amounts, period)
  const status = statusOf(amounts, pacing_ratio, period)
  return {
    budget_id: budget.id,
    category_id: category.id,
    category_name: category.name,
    category_icon: category.icon_key,
    ...amounts,
    pacing_ratio,
    status,
    ...LOOKS[status],
    adjustments,
  }
}

export function describeAddition(adjustment: BudgetAdjustment, currency: string): BudgetAddition {
  return {
    id: adjustment.id,
    delta: showBudgetAmount(BigInt(adjustment.delta_minor), currency),
    reason: adjustment.reason || '临时追加预算',
    created_at: describeTime(adjustment.created_at),
  }
}

function statusOf(amounts: BudgetAmounts, pace: number, period: BudgetPeriod) {
  if (amounts.is_overspent) return 'OVERSPENT'
  const isFast = period.isCurrent && pace > 1.2 && amounts.spent > 0
  return amounts.percent >= 85 || isFast ? 'WARNING' : 'HEALTHY'
}

function pacingRatio(
  { total_budget, spent }: BudgetAmounts,
  { isCurrent, elapsedDays, totalDays }: BudgetPeriod,
) {
  if (total_budget <= 0) return 0
  return roundTo(spent / total_budget / (isCurrent ? elapsedDays / totalDays : 1), 2)
}

function describeTime(text?: string | null): string {
  if (!text || Number.isNaN(Date.parse(text))) return ''
  const { month, day, hours, minutes } = chinaDateParts(text)
  const [MM, DD, HH, mm] = [month, day, hours, minutes].map(twoDigits)
  return `${MM}月${DD}日 ${HH}:${mm}`
}
