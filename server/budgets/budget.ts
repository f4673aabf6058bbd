import type { BudgetAdjustment, BudgetConfig, BudgetRow } from '@/ledger/checkpoint'
import { openJournal } from '../books/journal'
import type { Database } from '../database/database'

/** What may be spent in a month or a year, with the amounts that were added to it later. */
export interface Budget extends BudgetRow {
  adjustments: BudgetAdjustment[]
}

/** All budgets of a book, as the pages work out from them how the family is doing. */
export function readBudgetConfig(database: Database, bookId: string): BudgetConfig {
  const journal = openJournal(database, bookId)
  const budgets = journal.listLive('budget')
  return {
    version: 1,
    categories: journal.listLive('category'),
    budgets,
    adjustments: budgets.flatMap(({ adjustments }) => adjustments),
  }
}
