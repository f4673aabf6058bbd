import { canonicalJson } from '@/base/canonical-json'
import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionRow } from '@/ledger/types'
import { compareOutboxEvents } from '../changes/outbox-order'
import type { ConflictReview } from '../store/conflict-review'
import { cursorKey, observedKey } from '../store/meta-keys'
import type { MetaRecord } from '../store/schema'
import type { LocalStore } from '../store/store'

/** One book at one moment. */
export interface LocalBookState {
  rows: TransactionRow[]
  events: OutboxEvent[]
  reviews: ConflictReview[]
  /** Every record, of all books. */
  meta: MetaRecord[]
}

export function offlineClaimState(store: LocalStore, bookId: string): Promise<LocalBookState> {
  return store.trackedTransaction(
    ['transactions', 'outbox', 'conflicts', 'meta'],
    'readonly',
    async (transaction) => {
      const [rows, events, reviews, meta] = await Promise.all([
        transaction.allBy('transactions', 'book_id', bookId),
        transaction.allBy('outbox', 'book_id', bookId),
        transaction.allBy('conflicts', 'book_id', bookId),
        transaction.meta.everything(),
      ])
      return { rows, events: events.sort(compareOutboxEvents), reviews, meta }
    },
  )
}

/** Names the state of a book: the text differs as soon as a record, a change or a review does. */
export async function recoveryRevision(store: LocalStore, bookId: string): Promise<string> {
  if (!bookId) throw new Failure('恢复计划缺少目标账本')
  const { rows, events, reviews, meta } = await offlineClaimState(store, bookId)
  const seen = meta.filter(({ key }) => key === cursorKey(bookId) || key.startsWith(observedKey(bookId, '')))
  return canonicalJson({ rows, events, reviews, meta: seen })
}
