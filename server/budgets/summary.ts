import { summarizeBudgets, type BudgetSummary } from '@/ledger/budgets/budget-summary'
import type { Spending } from '@/ledger/budgets/spending'
import type { BudgetQuestion } from '@/protocol/budgets'
import { EXACT_SUM, readExactSum } from '../accounting/exact-sum'
import type { Membership } from '../books/books'
import type { Database } from '../database/database'
import { readBudgetConfig } from './budget'
import { readPeriod } from './period'

/** How the budgets of a month or a year stand, by the same rules as on the devices. */
export function readBudgetSummary(
  database: Database,
  book: Membership,
  question: BudgetQuestion,
): BudgetSummary {
  const period = readPeriod(question)
  const { currency, seq } = book
  const checkpoint = {
    book_id: book.id,
    snapshot_id: '',
    seq,
    currency,
    total: 0,
    saved_at: 0,
    accounts: [],
    rows: [],
    budget_schema: 1,
    budget_config: readBudgetConfig(database, book),
  }
  const base = {
    facts: new Map(),
    months: new Map([[period.prefix, readSpending(database, book.id, period.prefix)]]),
  }
  const summary = summarizeBudgets(checkpoint, base, [], period)
  return { ...summary, coverage: { source: 'server', seq, saved_at: 0 } }
}

/** Exact spending of a month or a year by category; the empty id stands for records without one. */
export function readSpending(database: Database, bookId: string, prefix: string): Spending {
  const sums = database.all<{ category: string; total: string }>(
    `SELECT coalesce(category_id, '') AS category, ${EXACT_SUM} AS total FROM live
     WHERE book_id = @book AND entity_type = 'transaction' AND trans_date BETWEEN @prefix AND @prefix || '~'
       AND type = 'EXPENSE' AND NOT coalesce(is_initial, 0)
     GROUP BY category`,
    { book: bookId, prefix },
  )
  return new Map(sums.map(({ category, total }) => [category, readExactSum(total)]))
}
