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

/** 05月 or 2024年. A month of another year is told with it: 2024年05月. */
export function periodName({ type, year, month }: ChosenPeriod) {
  const yearName = `${year}年`
  if (type === 'YEAR') return yearName
  return (year === thisMonth().year ? '' : yearName) + `${twoDigits(month)}月`
}

export function isCurrentPeriod({ year, month }: Pick<BudgetSummary, 'year' | 'month'>): boolean {
  const now = thisMonth()
  return year === now.year && (month === null || month === now.month)
}
