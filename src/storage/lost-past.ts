import { fieldsOfEntry } from '@/ledger/category-and-account-fields'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { MetadataKind, TransactionRow } from '@/ledger/types'
import type { HeldEntries } from '@/protocol/past'
import { mergeMetadataDrafts } from './changes/entry-lists'
import { eventEntityIds } from './changes/outbox-order'
import { ensureRepositoryReady, ensureSession, runInSessionQueue, withSessionStore } from './session'
import { metadataFamily } from './session-memory'
import { entryCacheKey, entryDraftKey, observedKey } from './store/meta-keys'
import type { StoreTransaction } from './store/store-transaction'

// What a device does when the server's data came back from an older backup.

export type HeldRecord = TransactionRow & { version: number }

/** What a device knows of a book that the server had booked, whatever that holds now. */
export interface HeldBook {
  entries: HeldEntries
  records: HeldRecord[]
}

export async function readHeldBook(bookId: string): Promise<HeldBook> {
  await ensureRepositoryReady()
  const { outbox, rows } = ensureSession()
  const waiting = outbox.filter((event) => event.book_id === bookId && event.state !== 'REJECTED')
  const entries = {
    category: heldEntries(bookId, 'category', waiting),
    account: heldEntries(bookId, 'account', waiting),
  }
  return { entries, records: heldRecords([...rows.forBook(bookId)], waiting) }
}

/** As the server last told them, with those made here that it had booked since. */
function heldEntries(bookId: string, kind: MetadataKind, waiting: OutboxEvent[]) {
  const { metadata } = ensureSession()
  const isUnsent = (id: string) =>
    waiting.some(({ action, entity_type, payload }) => {
      return action === 'CREATE' && entity_type === kind && payload.id === id
    })
  const told = metadata.get(entryCacheKey(bookId, kind))?.rows ?? []
  const known = new Set(told.map(({ id }) => id))
  const drafts = metadataFamily(ensureSession(), entryDraftKey(bookId, kind))
  const booked = drafts.filter(({ row }) => !known.has(row.id) && !isUnsent(row.id))
  return mergeMetadataDrafts(told, booked).map((row) => ({ id: row.id, data: fieldsOfEntry(kind, row) }))
}

/**
 * What a waiting change will make is left to that. Any other record with waiting changes bears the version that the first of
 * them names, so that the server takes those too.
 */
function heldRecords(rows: TransactionRow[], waiting: OutboxEvent[]): HeldRecord[] {
  const first = new Map<string, OutboxEvent>()
  for (const event of waiting) {
    if (event.entity_type !== 'transaction') continue
    for (const id of eventEntityIds(event)) if (!first.has(id)) first.set(id, event)
  }
  return rows.flatMap((row) => {
    const event = row.sync_status === 'pending' ? first.get(row.id) : undefined
    if (event?.action === 'CREATE') return []
    const { version = 1 } = (event?.payload as TransactionRow) ?? row
    return version === row.version ? (row as HeldRecord) : { ...row, version }
  })
}

/** The server may have lost the pictures of a book, too. It knows those again that it still has. */
export const markPicturesUnsent = (bookId: string) =>
  withSessionStore((store) =>
    store.trackedTransaction(['local_attachments'], 'readwrite', async (transaction) => {
      for (const picture of await transaction.allBy('local_attachments', 'status', 'READY')) {
        if (picture.book_id === bookId)
          transaction.put('local_attachments', { ...picture, status: 'PENDING' })
      }
    }),
  )

/** Forgets what was seen on the server in a past that it has lost: it would stand in the way of what the server says now. */
export const forgetSeen = (bookId: string) =>
  runInSessionQueue((store) =>
    store.trackedTransaction(['outbox', 'meta', 'conflicts'], 'readwrite', async (transaction) => {
      const [events, reviews] = await Promise.all([
        transaction.allBy('outbox', 'book_id', bookId),
        transaction.allBy('conflicts', 'book_id', bookId),
      ])
      transaction.meta.deleteFamily(observedKey(bookId, ''))
      for (const { id } of reviews) if (id.startsWith('remote:')) transaction.delete('conflicts', id)
      const queued = new Set(events.map(({ sync_id }) => sync_id))
      await Promise.all([
        forgetDrafts(transaction, bookId, 'category', queued),
        forgetDrafts(transaction, bookId, 'account', queued),
      ])
    }),
  )

async function forgetDrafts(
  { meta }: StoreTransaction,
  bookId: string,
  kind: MetadataKind,
  queued: Set<string>,
) {
  for (const { row, sync_id } of await meta.family(entryDraftKey(bookId, kind))) {
    if (!queued.has(sync_id)) meta.delete(entryDraftKey(bookId, kind, row.id))
  }
}
