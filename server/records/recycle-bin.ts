import { DAY_MS } from '@/ledger/dates'
import { isTransferLeg } from '@/ledger/transfer-legs'
import type { TransactionRow } from '@/ledger/types'
import { openJournal, type BookOf } from '../journal/journal'
import type { Database } from '../database/database'
import { inTurns } from '../requests/in-turns'
import { Refusal } from '../requests/refusal'
import { isSettledAgain } from '../settlement/settled-again'
import { bringBackAccount } from '../sync/record-rules'
import { inPortions, readInPieces } from './portions'

const KEPT_MS = 30 * DAY_MS

const oldest = () => Date.now() - KEPT_MS

/** Without those that were cleared with the whole book. */
const DELETED = `FROM changes
  WHERE book_id = ? AND changed_at > ? AND replaced_by IS NULL AND action = 'DELETE'
    AND entity_type = 'transaction' AND is_cleared IS NULL`

/** The records of a book that were deleted in the last 30 days. */
export function openRecycleBin(database: Database, book: BookOf) {
  const journal = openJournal(database, book)

  /** Those deleted last come first. */
  const list = async () => (await inTurns(readInPieces(database, book, DELETED, oldest()))).reverse()

  function read(since: number, which: string, ...values: string[]): TransactionRow[] {
    const rows = database.all<{ payload: string }>(
      `SELECT payload ${DELETED} ${which}`,
      book.id,
      since,
      ...values,
    )
    return rows.map(({ payload }) => JSON.parse(payload))
  }

  /** Brings a record back, with the other leg of a transfer and with its account. */
  function restore(id: string) {
    const former = journal.find('transaction', id)
    if (former && former.action !== 'DELETE') return
    const [row] = read(oldest(), 'AND entity_id = ?', id)
    if (!row) throw new Refusal(404, '这笔流水已不在回收站里')
    if (!bringBack(row)) throw new Refusal(409, '这笔账后来已经另行结清或重新导入，恢复它会重复计算')
  }

  /** Tells how many came back, and how many stay since they would count twice. The two legs of a transfer are one. */
  async function restoreAll() {
    let restored = 0
    const kept = new Set<string>()
    const ids = database.all<{ entity_id: string }>(
      `SELECT entity_id ${DELETED} ORDER BY seq DESC`,
      book.id,
      oldest(),
    )
    await inPortions({ database, book, right: 'delete' }, ids, ({ entity_id }) => {
      // It came back with its other leg, or someone else was faster. By now it may even be cleared.
      const { action, row } = journal.find('transaction', entity_id)!
      if (action !== 'DELETE' || row.is_cleared) return
      if (bringBack(row)) restored += 1
      else kept.add(row.batch_id ?? row.id)
    })
    return { restored, kept: kept.size }
  }

  /** False for a debt that was settled again, and for a line of a file that was imported again. */
  function bringBack(row: TransactionRow): boolean {
    const rows = isTransferLeg(row) ? read(0, 'AND batch_id = ?', row.batch_id!) : [row]
    if (rows.some((record) => isSettledAgain(database, book.id, record))) return false
    if (row.source_type === 'CSV_IMPORT' && journal.findImported(row.source_ref!)) return false
    const version = Math.max(...rows.map((leg) => leg.version!)) + 1
    database.transaction(() => {
      for (const { is_deleted: _, ...record } of rows) {
        bringBackAccount(journal, record.account_id)
        journal.write('transaction', 'CREATE', { ...record, version })
      }
    })
    return true
  }

  return { list, restore, restoreAll }
}
