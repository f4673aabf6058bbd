import { summarizeBudgets, type BudgetSummary } from '@/ledger/budgets/budget-summary'
import type { SpendingBetween } from '@/ledger/budgets/spending'
import type { BudgetQuestion } from '@/protocol/budgets'
import { sumRecords } from '../accounting/record-sums'
import type { Membership } from '../requests/membership'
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
  const summary = summarizeBudgets(checkpoint, [], spendingOf(database, book.id), period)
  return { ...summary, coverage: { source: 'server', seq, saved_at: 0 } }
}

/** Tells what was spent in a book. */
export const spendingOf =
  (database: Database, book: string): SpendingBetween =>
  (first, last) => {
    const question = { book, days: { first, last }, type: 'EXPENSE', by: ['category_id'] } as const
    const sums = sumRecords(database, question)
    return new Map(sums.map(({ category_id, amount_minor }) => [category_id ?? '', amount_minor]))
  }
