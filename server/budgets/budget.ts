import type { BudgetAdjustment, BudgetConfig, BudgetRow } from '@/ledger/checkpoint'
import { inOrder } from '../journal/in-order'
import { openJournal, type BookOf } from '../journal/journal'
import type { Database } from '../database/database'

/**
 * All budgets of a book, as the pages work out from them how the family is doing. They stand in the order of the
 * categories, whichever was changed last.
 */
export function readBudgetConfig(database: Database, book: BookOf): BudgetConfig {
  const journal = openJournal(database, book)
  const categories = inOrder(journal.listLive('category'))
  const places = new Map(categories.map(({ id }, place) => [id, place]))
  const placeOf = ({ category_id }: BudgetRow) => places.get(category_id ?? '') ?? -1
  const budgets = journal.listLive('budget').sort((a, b) => placeOf(a) - placeOf(b))
  return {
    version: 1,
    categories,
    budgets,
    adjustments: listAdjustments(database, book),
  }
}

/** All amounts that were added to the budgets of a book, in their order. */
const listAdjustments = (database: Database, { id }: BookOf) =>
  database.all<BudgetAdjustment>(
    `SELECT id, budget_id, delta_minor, reason, created_at FROM budget_adjustments
     WHERE book_id = ? ORDER BY created_at, rowid`,
    id,
  )
