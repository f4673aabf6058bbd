import { readBudgetPeriod, type BudgetPeriod } from '@/ledger/budgets/period'
import type { BudgetQuestion, BudgetSetRequest } from '@/protocol/budgets'

type Period = Pick<BudgetQuestion | BudgetSetRequest, 'period_type' | 'year' | 'month'>

/** The period that a request names. A year is named without a month. */
export function readPeriod({ period_type, year, month }: Period): BudgetPeriod {
  return readBudgetPeriod(period_type, year, period_type === 'YEAR' ? 1 : Number(month), new Date())
}
