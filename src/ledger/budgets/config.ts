import type {
  BudgetAdjustment,
  BudgetConfig,
  BudgetRow,
  FinancialCheckpoint,
  ProjectionIntent,
} from '../checkpoint'
import { Failure } from '@/base/failure'
import { isDeletedRow } from '../records'
import type { CategoryRow } from '../types'
import { isBetween } from './period'
import { checkBudgetAmount } from './spending'

export interface BudgetPlan {
  categories: Map<string, CategoryRow>
  budgets: BudgetRow[]
  adjustments: BudgetAdjustment[]
}

/** Reads the budgets of a checkpoint, or refuses them all: half of them would show wrong sums. */
export function readBudgetPlan(checkpoint: FinancialCheckpoint, intents: ProjectionIntent[]): BudgetPlan {
  const { categories, budgets, adjustments } = checkpoint.budget_config as BudgetConfig
  if (![categories, budgets, adjustments].every(Array.isArray)) throw new Failure('预算配置不完整')
  const isOurs = ({ id, book_id }: { id: string; book_id?: string }) => id && book_id === checkpoint.book_id

  if (!categories.every(isOurs) || hasRepeats(categories)) throw new Failure('预算分类范围无效')
  const remaining = new Map(categories.map((category) => [category.id, category]))
  for (const intent of intents) {
    if (intent.kind !== 'category' || (intent.row && !isDeletedRow(intent.row))) continue
    if (intent.rejected || budgets.some(({ category_id }) => category_id === intent.id)) {
      throw new Failure('分类删除涉及预算，请先核对')
    }
    remaining.delete(intent.id)
  }

  const fits = (budget: BudgetRow) =>
    isOurs(budget) &&
    isBetween(budget.year, 1, 9999) &&
    (budget.period_type === 'MONTH'
      ? isBetween(budget.month, 1, 12)
      : budget.period_type === 'YEAR' && budget.month === null) &&
    (budget.category_id === null || remaining.get(budget.category_id)?.type === 'EXPENSE')
  if (!budgets.every(fits) || hasRepeats(budgets) || hasRepeats(budgets, scopeOf)) {
    throw new Failure('预算配置重复或范围无效，请核对')
  }
  budgets.forEach(checkAmounts)

  const known = new Set(budgets.map(({ id }) => id))
  if (!adjustments.every(({ id, budget_id }) => id && known.has(budget_id)) || hasRepeats(adjustments)) {
    throw new Failure('预算追加记录无效')
  }
  for (const { delta_minor } of adjustments) checkBudgetAmount(delta_minor)
  return { categories: remaining, budgets, adjustments }
}

function checkAmounts({ amount_minor, adjusted_minor }: BudgetRow) {
  checkBudgetAmount(amount_minor)
  checkBudgetAmount(adjusted_minor)
  if (!Number.isSafeInteger(amount_minor + adjusted_minor)) throw new Failure('预算合计超出安全范围')
}

const scopeOf = ({ period_type, year, month, category_id }: BudgetRow) =>
  [period_type, year, month, category_id].join(':')

const idOf = ({ id }: { id: string }) => id

function hasRepeats<Row extends { id: string }>(rows: Row[], keyOf: (row: Row) => string = idOf) {
  return new Set(rows.map(keyOf)).size < rows.length
}
