import { createHash } from 'node:crypto'
import type { TransactionRow } from '@/ledger/types'
import type { CheckpointRow, FinancialCheckpointPage } from '@/protocol/downloads'
import { postingEffects } from '../accounting/rules'
import type { Membership } from '../requests/membership'
import { openJournal } from '../journal/journal'
import { readBudgetConfig } from '../budgets/budget'
import type { Database } from '../database/database'
import { readSnapshotPage } from './snapshot-pages'

/** Names the state of a book's money. It differs after every change of the book. */
export function checkpointValidator(bookId: string, seq: number): string {
  return `"fm1-${createHash('sha256').update(`${bookId} ${seq}`).digest('hex')}"`
}

/** A page of all that the balances and budgets of a book follow from. */
export function readCheckpointPage(
  database: Database,
  book: Membership,
  cursor: string | undefined,
  limit: number,
): FinancialCheckpointPage {
  const { snapshot_id, seq, total, rows, next_cursor } = readSnapshotPage(database, book, cursor, limit)
  return {
    book_id: book.id,
    snapshot_id,
    seq,
    currency: book.currency,
    total,
    rows: rows.map(describeFact),
    has_more: next_cursor !== null,
    next_cursor,
    budget_schema: 1,
    checkpoint_validator: checkpointValidator(book.id, seq),
    ...(!cursor && {
      accounts: openJournal(database, book).listLive('account'),
      budget_config: readBudgetConfig(database, book),
    }),
  }
}

function describeFact(row: TransactionRow): CheckpointRow {
  const { id, book_id, type, trans_date, account_id = null, category_id = null } = row
  const amount_minor = row.amount_minor!
  return {
    id,
    book_id,
    type,
    currency: row.currency!,
    amount_minor,
    trans_date,
    account_id,
    category_id,
    is_initial: row.is_initial ? 1 : 0,
    version: row.version!,
    posting_effects: postingEffects({ ...row, amount_minor: BigInt(amount_minor) }),
  }
}
