import { readBudgetPeriod, type BudgetPeriod, type BudgetPeriodType } from '@/ledger/budgets/period'
import { textField } from '../requests/fields'
import { obey } from '../requests/refusal'

/** The period that a request's body or query names. A year is named without a month. */
export function readPeriod(source: unknown): BudgetPeriod {
  const type = textField(source, 'period_type') as BudgetPeriodType
  const { year, month } = (source ?? {}) as Record<string, unknown>
  return obey(() => readBudgetPeriod(type, Number(year), type === 'YEAR' ? 1 : Number(month), new Date()))
}
