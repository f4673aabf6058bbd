import { Failure } from '@/base/failure'
import { createSha256 } from '@/base/sha256-stream'
import { finishInSlices, type SlicedWork } from '@/base/slices'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionRow } from '@/ledger/types'
import { compareOutboxEvents } from '../changes/outbox-order'
import type { ConflictReview } from '../store/conflict-review'
import { cursorKey, observedKey } from '../store/meta-keys'
import type { MetaRecord } from '../store/schema'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { joined } from '../store/pages'
import { bookRange } from '../store/snapshot'

/** One book at one moment. */
export interface LocalBookState {
  rows: TransactionRow[]
  events: OutboxEvent[]
  reviews: ConflictReview[]
  /** Every record, of all books. */
  meta: MetaRecord[]
}

export const offlineClaimState = (store: LocalStore, bookId: string): Promise<LocalBookState> =>
  store.trackedTransaction(['transactions', 'outbox', 'conflicts', 'meta'], 'readonly', (transaction) =>
    readBookState(transaction, bookId),
  )

export async function readBookState(transaction: StoreTransaction, bookId: string): Promise<LocalBookState> {
  const [rows, events, reviews, meta] = await Promise.all([
    joined(transaction.pages('transactions', bookRange(bookId))),
    transaction.allBy('outbox', 'book_id', bookId),
    transaction.allBy('conflicts', 'book_id', bookId),
    transaction.meta.everything(),
  ])
  return { rows, events: events.sort(compareOutboxEvents), reviews, meta }
}

const BATCH = 64

/**
 * Tells whether anything has changed since a repair was prepared. As text a large book would fill the memory, and hold up
 * the page; inside a transaction `finishInSlices` needs its `pause`.
 */
export function* digestOfState({ rows, events, reviews, meta }: LocalBookState): SlicedWork<string> {
  const digest = createSha256()
  const encoder = new TextEncoder()
  for (const records of [rows, events, reviews, meta]) {
    digest.add(encoder.encode(`${records.length}`))
    for (let from = 0; from < records.length; from += BATCH) {
      digest.add(encoder.encode(JSON.stringify(records.slice(from, from + BATCH))))
      yield
    }
  }
  return digest.finish()
}

/** Names the state of a book: another one as soon as a record, a change or a review is different. */
export async function recoveryRevision(store: LocalStore, bookId: string): Promise<string> {
  if (!bookId) throw new Failure('恢复计划缺少目标账本')
  return finishInSlices(revisionOf(await offlineClaimState(store, bookId), bookId))
}

export function revisionOf(state: LocalBookState, bookId: string): SlicedWork<string> {
  const isSeen = (key: string) => key === cursorKey(bookId) || key.startsWith(observedKey(bookId, ''))
  return digestOfState({ ...state, meta: state.meta.filter(({ key }) => isSeen(key)) })
}
