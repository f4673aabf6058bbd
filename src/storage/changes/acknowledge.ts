import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionPayload } from '@/ledger/types'
import { isDeletion } from '../mirror/delta-change'
import { readMirrorRow, takeChange, writeMirrorRow, type MirrorRow } from '../mirror/mirror-row'
import { inPieces } from '../store/chunks'
import { newestRemote, type ConflictReview } from '../store/conflict-review'
import { intentKey, observedKey } from '../store/meta-keys'
import type { StoreName } from '../store/schema'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { setAdjustmentLogState } from './adjustment-log'
import type { RecordEvent } from './outbox-order'
import { intentIds, writeProjectionIntents } from './projection-intents'

export const SETTLING_STORES: StoreName[] = ['outbox', 'transactions', 'conflicts', 'meta']

/** Settles events that the server has booked. */
export async function acknowledge(store: LocalStore, syncIds: string[]) {
  if (!syncIds.length) return
  await store.trackedTransaction(SETTLING_STORES, 'readwrite', (transaction) =>
    acknowledgeEvents(transaction, syncIds),
  )
}

export async function acknowledgeEvents(transaction: StoreTransaction, syncIds: string[]) {
  const found = await inPieces(syncIds, (id) => transaction.get('outbox', id))
  const events = found.filter((event) => event !== undefined)
  const accepted = new Set(events.map((event) => event.sync_id))
  const reviews = await openRemoteReviews(transaction, events)
  await inPieces(events, async (event) => {
    transaction.delete('outbox', event.sync_id)
    await setAdjustmentLogState(transaction, event, 'SYNCED')
    const isLast = await acknowledgeIntents(transaction, event, accepted)
    if (event.entity_type !== 'transaction' || !isLast) return
    await Promise.all(
      intentIds(event).map((id) => settleRow(transaction, event, id, reviews.get(`${event.book_id}:${id}`))),
    )
  })
}

/**
 * Marks what the event left as booked. Tells whether no later change of the same rows waits: the intent of a row names
 * the last event that touched it, and events of one row are sent in order.
 */
async function acknowledgeIntents(
  transaction: StoreTransaction,
  event: OutboxEvent,
  accepted: Set<string>,
): Promise<boolean> {
  const { book_id, entity_type, sync_id } = event
  const keys = intentIds(event).map((id) => intentKey(book_id, entity_type, id))
  const intents = await Promise.all(keys.map((key) => transaction.meta.value(key)))
  for (const [index, intent] of intents.entries()) {
    if (intent?.sync_id === sync_id) transaction.meta.set(keys[index]!, { ...intent, acked: true })
  }
  if (!intents.some(Boolean)) await writeProjectionIntents(transaction, event, true)
  return intents.every((intent) => !intent || accepted.has(intent.sync_id!))
}

/** Marks a row as known to the server, and takes in what the server had said of it while the change waited. */
async function settleRow(
  transaction: StoreTransaction,
  event: RecordEvent,
  id: string,
  reviews: ConflictReview[] = [],
) {
  if (event.action !== 'DELETE' && !reviews.length) {
    const local = await transaction.get('transactions', [event.book_id, id])
    if (local) transaction.put('transactions', { ...local, sync_status: 'synced' })
    return
  }
  const found = await readMirrorRow(transaction, event.book_id, id)
  let row: MirrorRow = { ...found, local: found.local && { ...found.local, sync_status: 'synced' } }
  if (event.action === 'DELETE') row = rememberDeletion(row, event.payload)

  const remote = newestRemote(reviews)
  if (remote && (isDeletion(remote) || remote.payload)) row = takeChange(row, remote)
  writeMirrorRow(transaction, row)
  for (const review of reviews) transaction.delete('conflicts', review.id)
}

/** A deletion counts as a version, so that no older state of the row brings it back. */
function rememberDeletion(row: MirrorRow, { version = 0 }: TransactionPayload): MirrorRow {
  const { book_id, id, observed } = row
  const row_version = Math.max(version + 1, observed?.row_version ?? 0)
  return { ...row, observed: { value: 0, ...observed, key: observedKey(book_id, id), row_version } }
}

/** By row. What was settled says nothing any more, and would be read with each save: it goes, wherever it is found. */
async function openRemoteReviews(transaction: StoreTransaction, events: OutboxEvent[]) {
  const books = [...new Set(events.map((event) => event.book_id))]
  const reviews = await Promise.all(books.map((id) => transaction.allBy('conflicts', 'book_id', id)))
  const byRow = new Map<string, ConflictReview[]>()
  for (const review of reviews.flat()) {
    if (review.state === 'RESOLVED_BY_SYNC') transaction.delete('conflicts', review.id)
    if (!review.remote || review.state !== 'REVIEW_REQUIRED') continue
    const row = `${review.book_id}:${review.remote.entity_id}`
    byRow.set(row, [...(byRow.get(row) ?? []), review])
  }
  return byRow
}
