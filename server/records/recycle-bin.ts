import type { TransactionRow } from '@/ledger/types'
import { openJournal, type BookOf } from '../books/journal'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { isTransferLeg } from '../sync/book-transfer'
import { bringBackAccount } from '../sync/record-rules'
import { inPortions } from './portions'

const KEPT_MS = 30 * 24 * 60 * 60_000

/** The records of a book that were deleted in the last 30 days, without those that were cleared with the whole book. */
export function openRecycleBin(database: Database, book: BookOf) {
  const journal = openJournal(database, book)

  /** Those deleted last come first. */
  const list = () => find(Date.now() - KEPT_MS, 'ORDER BY seq DESC')

  function find(since: number, which: string, ...values: string[]): TransactionRow[] {
    const query = `SELECT payload FROM changes
      WHERE book_id = ? AND changed_at > ? AND replaced_by IS NULL AND action = 'DELETE'
        AND entity_type = 'transaction' AND is_cleared IS NULL ${which}`
    const rows = database.all<{ payload: string }>(query, book.id, since, ...values)
    return rows.map(({ payload }) => JSON.parse(payload))
  }

  /** Brings a record back, with the other leg of a transfer and with its account. */
  function restore(id: string) {
    const former = journal.find('transaction', id)
    if (former && former.action !== 'DELETE') return
    const [row] = find(Date.now() - KEPT_MS, 'AND entity_id = ?', id)
    if (!row) throw new Refusal(404, '这笔流水已不在回收站里')
    bringBack(row)
  }

  /** Tells how many came back. The two legs of a transfer are one. */
  async function restoreAll(): Promise<number> {
    let restored = 0
    await inPortions(database, list(), ({ id }) => {
      // It came back with its other leg, or someone else was faster.
      const former = journal.find('transaction', id)!
      if (former.action !== 'DELETE') return
      bringBack(former.row)
      restored += 1
    })
    return restored
  }

  function bringBack(row: TransactionRow) {
    const rows = isTransferLeg(row) ? find(0, 'AND batch_id = ?', row.batch_id!) : [row]
    const version = Math.max(...rows.map((leg) => leg.version!)) + 1
    database.transaction(() => {
      for (const { is_deleted: _, ...record } of rows) {
        bringBackAccount(journal, record.account_id)
        journal.write('transaction', 'CREATE', { ...record, version })
      }
    })
  }

  return { list, restore, restoreAll }
}
