import type { StagingTable } from '../store/schema'
import type { StoreTransaction } from '../store/store-transaction'

// Rows of downloads in progress, kept by book and snapshot until the download is complete.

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
    if (snapshotId !== keptSnapshot) transaction.deleteRange(table, snapshotRange(bookId, snapshotId))
  }
}

async function stagedSnapshots(transaction: StoreTransaction, table: StagingTable, bookId: string) {
  const snapshots: string[] = []
  let after: IDBValidKey = [bookId]
  for (;;) {
    const range = IDBKeyRange.bound(after, [bookId, []], true)
    const [first] = (await transaction.keys(table, range, 1)) as [string, string, string][]
    if (!first) return snapshots
    snapshots.push(first[1])
    after = [bookId, first[1], []]
  }
}
