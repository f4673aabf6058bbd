import type { OutboxEvent } from '@/ledger/outbox-event'
import { isDeletion } from '../mirror/delta-change'
import { newestRemote, type Rejection } from '../store/conflict-review'
import { entryDraftKey, intentKey, observedKey } from '../store/meta-keys'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { SETTLING_STORES } from './acknowledge'
import { setAdjustmentLogState } from './adjustment-log'
import { eventEntityIds, isMetadataEvent, withoutDispatch } from './outbox-order'
import { intentIds } from './projection-intents'

/** With these codes the server asks to try again later. Every other refusal is final. */
const TRANSIENT_CODES = new Set([
  'RATE_LIMIT',
  'SERVER_BUSY',
  'SYNC_BUSY',
  'SYNC_FAILED',
  'ADJUST_FAILED',
  'MUTATION_PROCESSING',
])

/** Settles events that the server did not book: they are tried again, or withdrawn until a person has decided. */
export async function rejectEvents(store: LocalStore, rejections: Rejection[]) {
  if (!rejections.length) return
  await store.trackedTransaction(SETTLING_STORES, 'readwrite', async (transaction) => {
    for (const rejection of rejections) await rejectEvent(transaction, rejection)
  })
}

export async function rejectEvent(transaction: StoreTransaction, rejection: Rejection) {
  const stored = rejection.sync_id && (await transaction.get('outbox', rejection.sync_id))
  if (!stored) return
  const event = withoutDispatch(stored)
  if (TRANSIENT_CODES.has(rejection.code)) {
    transaction.put('outbox', { ...event, retry_count: event.retry_count + 1, rejection })
    return
  }
  transaction.put('outbox', { ...event, state: 'REJECTED', rejection })
  transaction.put('conflicts', {
    id: `rejected:${event.sync_id}`,
    book_id: event.book_id,
    event,
    rejection,
    state: 'REVIEW_REQUIRED',
    created_at: Date.now(),
  })
  await setAdjustmentLogState(transaction, event, 'REJECTED')
  await withdraw(transaction, event)
}

/** Takes back what the event had changed here. */
async function withdraw(transaction: StoreTransaction, event: OutboxEvent) {
  const { book_id, sync_id } = event
  for (const id of intentIds(event)) {
    const key = intentKey(book_id, event.entity_type, id)
    const intent = await transaction.meta.value(key)
    if (intent) transaction.meta.set(key, { ...intent, rejected: true })
  }
  if (event.entity_type === 'transaction') {
    await restoreRows(transaction, event)
  } else if (isMetadataEvent(event)) {
    for (const id of eventEntityIds(event)) {
      const key = entryDraftKey(book_id, event.entity_type, id)
      const draft = await transaction.meta.value(key)
      if (draft?.sync_id === sync_id) transaction.meta.delete(key)
    }
  }
}

/**
 * Puts the rows back as the server last told them, where it did while the change waited. The others are gone until the
 * server sends them again.
 */
async function restoreRows(transaction: StoreTransaction, event: OutboxEvent) {
  const { book_id } = event
  const reviews = await transaction.allBy('conflicts', 'book_id', book_id)
  for (const id of eventEntityIds(event)) {
    const remote = newestRemote(reviews.filter((review) => review.remote?.entity_id === id))
    const seen = (await transaction.meta.value(observedKey(book_id, id))) ?? 0
    // A change that was taken in long ago is no longer the state on the server.
    const isPresent = remote && !isDeletion(remote) && remote.payload && remote.seq >= seen
    if (isPresent) {
      transaction.put('transactions', { ...remote.payload, id, book_id, sync_status: 'synced' })
    } else {
      transaction.delete('transactions', [book_id, id])
    }
  }
}
