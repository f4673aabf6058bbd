import { randomUUID } from 'node:crypto'
import type { BudgetRow } from '@/ledger/checkpoint'
import { parseBalanceMinor, toMinorUnits } from '@/ledger/money'
import type { BudgetAdjustRequest, BudgetScope, BudgetSetRequest } from '@/protocol/budgets'
import type { Membership } from '../requests/membership'
import { openJournal, type Journal } from '../journal/journal'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import type { Budget } from '../journal/journal'
import { readPeriod } from './period'

/** The period and category that a budget is for; a book has one of each at most. */
type Scope = Pick<BudgetRow, 'period_type' | 'year' | 'month' | 'category_id'>

/** Changes a book's budgets as its requests ask. */
export function openBudgets(database: Database, book: Membership) {
  const journal = openJournal(database, book)
  const present = new Map(journal.listLive('budget').map((budget) => [nameOf(budget), budget]))

  /** Sets the planned amount. What was added to it later stays. */
  function set(request: BudgetSetRequest) {
    const scope = readScope(journal, request)
    const amount_minor = parseBalanceMinor(request.amount, book.currency)
    if (amount_minor < 0) throw new Refusal(422, '预算金额不能为负数')
    write(scope, (budget) => ({ ...budget, amount_minor }))
  }

  /** Adds to what may be spent, each time anew. */
  function adjust({ delta, reason = '', ...request }: BudgetAdjustRequest) {
    const scope = readScope(journal, request)
    const delta_minor = toMinorUnits(delta, book.currency)
    write(scope, (budget) => {
      const added = {
        id: randomUUID(),
        budget_id: budget.id,
        delta_minor,
        reason: reason.trim(),
        created_at: new Date().toISOString(),
      }
      return withAdjustments(budget, [...budget.adjustments, added])
    })
  }

  function remove(id: string) {
    const budget = journal.findLive('budget', id)
    if (budget) journal.write('budget', 'DELETE', budget)
  }

  function removeAdjustment(id: string) {
    for (const budget of present.values()) {
      const remaining = budget.adjustments.filter((adjustment) => adjustment.id !== id)
      if (remaining.length < budget.adjustments.length) {
        journal.write('budget', 'UPDATE', withAdjustments(budget, remaining))
      }
    }
  }

  function write(scope: Scope, change: (budget: Budget) => Budget) {
    const former = present.get(nameOf(scope))
    const blank = {
      id: randomUUID(),
      book_id: book.id,
      ...scope,
      amount_minor: 0,
      adjusted_minor: 0,
      adjustments: [],
    }
    const budget = change(former ?? blank)
    if (!Number.isSafeInteger(budget.amount_minor + budget.adjusted_minor)) {
      throw new Refusal(422, '预算合计超出安全范围')
    }
    journal.write('budget', former ? 'UPDATE' : 'CREATE', budget)
    present.set(nameOf(scope), budget)
  }

  return { set, adjust, remove, removeAdjustment }
}

function readScope(journal: Journal, request: BudgetScope): Scope {
  const { type: period_type, year, month } = readPeriod(request)
  const { category_id = null } = request
  if (category_id !== null && journal.findLive('category', category_id)?.type !== 'EXPENSE') {
    throw new Refusal(422, '预算只能设在现有的支出分类上')
  }
  return { period_type, year, month, category_id }
}

const nameOf = ({ period_type, year, month, category_id }: Scope) =>
  JSON.stringify([period_type, year, month, category_id])

function withAdjustments(budget: Budget, adjustments: Budget['adjustments']): Budget {
  const adjusted_minor = adjustments.reduce((total, { delta_minor }) => total + delta_minor, 0)
  return { ...budget, adjustments, adjusted_minor }
}
