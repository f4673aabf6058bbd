import { answer } from '../store/request'
import type { StoreTransaction } from '../store/store-transaction'

// Rows of downloads in progress, kept by book and snapshot until the download is complete.

type StagingTable = 'projection_rows' | 'bootstrap_rows'

/** An empty list sorts behind every text, and so ends the range. */
export const snapshotRange = (bookId: string, snapshotId: string, afterId = '') =>
  IDBKeyRange.bound([bookId, snapshotId, afterId], [bookId, snapshotId, []], true)

/** Removes the rows of all downloads of a book but one. */
export async function removeStagedRows(
  transaction: StoreTransaction,
  table: StagingTable,
  bookId: string,
  keptSnapshot?: string,
) {
  for (const snapshotId of await stagedSnapshots(transaction, table, bookId)) {
    if (snapshotId !== keptSnapshot) transaction.delete(table, snapshotRange(bookId, snapshotId))
  }
}

async function stagedSnapshots(transaction: StoreTransaction, table: StagingTable, bookId: string) {
  const snapshots: string[] = []
  const index = transaction.store(table).index('session')
  let from: string | [] = ''
  for (;;) {
    const range = IDBKeyRange.bound([bookId, from], [bookId, []], from !== '')
    const cursor: IDBCursor | null = await answer(index.openKeyCursor(range))
    if (!cursor) return snapshots
    from = (cursor.key as [string, string])[1]
    snapshots.push(from)
  }
}
