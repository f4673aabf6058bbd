import type { OutboxEvent } from '@/ledger/outbox-event'
import { compareOutboxEvents } from './changes/outbox-order'
import { runInSessionQueue, withSessionStore } from './session'
import { isOpenReview, type ConflictReview } from './store/conflict-review'
import { ledgerKeysOf } from './store/meta-keys'
import type { StoreName } from './store/schema'
import type { LocalStore } from './store/store'
import type { StoreTransaction } from './store/store-transaction'
import { recoveryArchive } from './store/stored-records'
import { notifyOutboxChanged } from './sync-bus'

const ARCHIVED_BY_LEAVING = 'left:'

const STORES: StoreName[] = [
  'transactions',
  'outbox',
  'meta',
  'conflicts',
  'remote_entities',
  'recovery_archive',
  'bootstrap_rows',
  'local_attachments',
  'projection_rows',
]

/** How much of what was done in a book the server has not confirmed. */
export interface Unsent {
  changes: number
  pictures: number
}

/**
 * Takes the ledger of a book from this device, for someone who is no longer a member. Their changes that the server has
 * not confirmed go into the archive.
 */
export const leaveBook = (bookId: string): Promise<Unsent> =>
  runInSessionQueue((store) => archiveAndRemove(store, bookId), notifyOutboxChanged)

/** What would be lost to the others if the person left now. */
export const countUnsent = (bookId: string): Promise<Unsent> =>
  withSessionStore((store) =>
    store.trackedTransaction(['outbox', 'conflicts', 'local_attachments'], 'readonly', async (transaction) =>
      countOf(await readUnsent(transaction, bookId)),
    ),
  )

/** What the server had not confirmed when the person had to leave a book, the latest change first. */
export async function listLeftChanges(): Promise<OutboxEvent[]> {
  const archived = await withSessionStore((store) => recoveryArchive(store))
  return archived
    .filter(({ id }) => id.startsWith(ARCHIVED_BY_LEAVING))
    .flatMap(({ events = [] }) => events)
    .sort((a, b) => b.client_timestamp - a.client_timestamp)
}

function archiveAndRemove(store: LocalStore, bookId: string): Promise<Unsent> {
  return store.trackedTransaction(STORES, 'readwrite', async (transaction) => {
    const unsent = await readUnsent(transaction, bookId)
    const { queued, reviews, events, pictures } = unsent
    if (events.length) {
      const id = ARCHIVED_BY_LEAVING + crypto.randomUUID()
      transaction.add('recovery_archive', { id, book_id: bookId, events, created_at: Date.now() })
    }
    for (const { sync_id } of queued) transaction.delete('outbox', sync_id)
    for (const { id } of reviews) transaction.delete('conflicts', id)
    for (const picture of pictures) transaction.put('local_attachments', { ...picture, status: 'LEFT' })
    removeLedger(transaction, bookId)
    return countOf(unsent)
  })
}

async function readUnsent(transaction: StoreTransaction, bookId: string) {
  const [queued, reviews, waiting] = await Promise.all([
    transaction.allBy('outbox', 'book_id', bookId),
    transaction.allBy('conflicts', 'book_id', bookId),
    transaction.allBy('local_attachments', 'status', 'PENDING'),
  ])
  const pictures = waiting.filter(({ book_id }) => book_id === bookId)
  return { queued, reviews, events: unconfirmedEvents(queued, reviews), pictures }
}

const countOf = ({ events, pictures }: { events: unknown[]; pictures: unknown[] }): Unsent => ({
  changes: events.length,
  pictures: pictures.length,
})

/** Open reviews hold refused changes that the outbox no longer does. */
export function unconfirmedEvents(queued: OutboxEvent[], reviews: ConflictReview[]): OutboxEvent[] {
  const events = [...reviews.filter(isOpenReview).flatMap(({ event }) => event ?? []), ...queued]
  return [...new Map(events.map((event) => [event.sync_id, event])).values()].sort(compareOutboxEvents)
}

function removeLedger(transaction: StoreTransaction, bookId: string) {
  const everything = rangeOf(bookId)
  transaction.deleteRows(everything)
  for (const table of ['remote_entities', 'bootstrap_rows', 'projection_rows'] as const) {
    transaction.deleteRange(table, everything)
  }
  const { keys, families } = ledgerKeysOf(bookId)
  for (const key of keys) transaction.meta.delete(key)
  for (const family of families) transaction.meta.deleteFamily(family)
}

/** The keys that begin with the book. An empty list sorts behind every text. */
const rangeOf = (bookId: string) => IDBKeyRange.bound([bookId], [bookId, []])
