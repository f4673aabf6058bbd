/*
 * Reads whole stores, or counts of them, out of a user's ledger. Each function does its reading in
 * one readonly transaction, so the parts of an answer belong to the same moment. Those that are
 * given a `LocalStore` leave it open for its owner; `readOutboxEvents` and `hasUnsent` make one
 * from a user id and close it in `finally`, even when the read fails.
 */
import type { OutboxEvent } from '@/ledger/outbox-event'
import { storedUserId } from '@/platform/app-storage'
import { isOpenReview } from './conflict-review'
import { joined } from './pages'
import { BACKUP_STORES, type StoreName, type StoreRecords } from './schema'
import { LocalStore } from './store'

export type StoredRecords = { [Name in StoreName]: StoreRecords[Name][] }

/** Everything that a backup of the device holds. */
export function recoverySnapshot(store: LocalStore): Promise<StoredRecords> {
  return store.trackedTransaction(BACKUP_STORES, 'readonly', async (transaction) => {
    // `meta` has a table object of its own and is not among the names that `pages` takes; the
    // other stores are read page by page and joined. Each read yields a name and its records, the
    // pair that `Object.fromEntries` needs.
    const read = async (name: StoreName) => [
      name,
      await (name === 'meta' ? transaction.meta.everything() : joined(transaction.pages(name))),
    ]
    return Object.fromEntries(await Promise.all(BACKUP_STORES.map(read)))
  })
}

/** What was put aside when conflicts were settled and records restored, of one book or of all. */
export const recoveryArchive = (store: LocalStore, bookId?: string) =>
  store.trackedTransaction(['recovery_archive'], 'readonly', (transaction) =>
    bookId ? transaction.allBy('recovery_archive', 'book_id', bookId) : transaction.all('recovery_archive'),
  )

/** The signed-in user's outbox, read without a session. */
export async function readOutboxEvents(): Promise<(OutboxEvent & { id: string })[]> {
  // The constructor throws for an empty id or 'guest'. That happens before the `try`, when there
  // is nothing to close, and reaches the caller as a rejected promise.
  const store = new LocalStore(storedUserId())
  try {
    const events = await store.trackedTransaction(['outbox'], 'readonly', (transaction) =>
      transaction.all('outbox'),
    )
    // `id` repeats `sync_id` on a copy of each event.
    return events.map((event) => ({ ...event, id: event.sync_id }))
  } finally {
    await store.close()
  }
}

/** Whether the server lacks anything that somebody has done here. They need not be signed in. */
export async function hasUnsent(userId: string): Promise<boolean> {
  const store = new LocalStore(userId)
  try {
    // The `await` matters: with a bare `return`, `finally` would start closing the store while the
    // read is still under way.
    return await store.transaction(
      ['outbox', 'conflicts', 'local_attachments'],
      'readonly',
      async (transaction) => {
        // Changes and pictures need only be counted, but reviews must be loaded, because
        // `isOpenReview` judges the record itself.
        const [changes, reviews, pictures] = await Promise.all([
          transaction.count('outbox'),
          transaction.all('conflicts'),
          transaction.count('local_attachments', 'status', 'PENDING'),
        ])
        // No changes and one pending picture give true; no changes, no pictures and only reviews
        // that are not open give false.
        return changes + pictures > 0 || reviews.some(isOpenReview)
      },
    )
  } finally {
    await store.close()
  }
}

export const countOutbox = (store: LocalStore): Promise<number> =>
  store.transaction(['outbox'], 'readonly', (transaction) => transaction.count('outbox'))

export interface StorageCounts {
  transactions: number
  book_transactions: number
  outbox: number
}

/**
 * Counting in one transaction keeps the figures consistent: a write cannot land between them and
 * make the book's count exceed the total.
 */
export function storageCounts(store: LocalStore, bookId: string): Promise<StorageCounts> {
  return store.trackedTransaction(['transactions', 'outbox'], 'readonly', async (transaction) => {
    const [transactions, book_transactions, outbox] = await Promise.all([
      transaction.count('transactions'),
      transaction.count('transactions', 'book_id', bookId),
      transaction.count('outbox'),
    ])
    return { transactions, book_transactions, outbox }
  })
}
