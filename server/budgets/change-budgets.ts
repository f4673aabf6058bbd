import { randomUUID } from 'node:crypto'
import type { BudgetAdjustment, BudgetRow } from '@/ledger/checkpoint'
import { parseBalanceMinor, toMinorUnits } from '@/ledger/money'
import type { BudgetAdjustRequest, BudgetScope, BudgetSetRequest } from '@/protocol/budgets'
import type { Membership } from '../requests/membership'
import { openJournal, type Journal } from '../journal/journal'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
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
    const { id } = write(scope, (budget) => addTo(budget, delta_minor))
    database.run(
      `INSERT INTO budget_adjustments (id, book_id, budget_id, delta_minor, reason, created_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
      randomUUID(),
      book.id,
      id,
      delta_minor,
      reason.trim(),
      new Date().toISOString(),
    )
  }

  function remove(id: string) {
    const budget = journal.findLive('budget', id)
    if (!budget) return
    journal.write('budget', 'DELETE', budget)
    database.run('DELETE FROM budget_adjustments WHERE book_id = ? AND budget_id = ?', book.id, id)
  }

  function removeAdjustment(id: string) {
    const removed = database.get<BudgetAdjustment>(
      'DELETE FROM budget_adjustments WHERE book_id = ? AND id = ? RETURNING *',
      book.id,
      id,
    )
    const budget = removed && journal.findLive('budget', removed.budget_id)
    if (budget) journal.write('budget', 'UPDATE', addTo(budget, -removed.delta_minor))
  }

  function write(scope: Scope, change: (budget: BudgetRow) => BudgetRow): BudgetRow {
    const former = present.get(nameOf(scope))
    const blank = { id: randomUUID(), book_id: book.id, ...scope, amount_minor: 0, adjusted_minor: 0 }
    const budget = change(former ?? blank)
    if (!Number.isSafeInteger(budget.amount_minor + budget.adjusted_minor)) {
      throw new Refusal(422, '预算合计超出安全范围')
    }
    journal.write('budget', former ? 'UPDATE' : 'CREATE', budget)
    present.set(nameOf(scope), budget)
    return budget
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

const addTo = (budget: BudgetRow, delta_minor: number): BudgetRow => ({
  ...budget,
  adjusted_minor: budget.adjusted_minor + delta_minor,
})
