import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import type { BudgetPeriodType } from '@/ledger/budgets/period'
import { chinaToday, twoDigits } from '@/ledger/calendar'

/** The period that the page shows. For a year the month has no meaning. */
export interface ChosenPeriod {
  type: BudgetPeriodType
  year: number
  month: number
}

export function thisMonth() {
  const { year, month } = chinaToday()
  return { year, month }
}

/** 05月 or 2024年 */
export const periodName = ({ type, year, month }: ChosenPeriod) =>
  type === 'MONTH' ? `${twoDigits(month)}月` : `${year}年`

export function isCurrentPeriod({ year, month }: Pick<BudgetSummary, 'year' | 'month'>): boolean {
  const now = thisMonth()
  return year === now.year && (month === null || month === now.month)
}
