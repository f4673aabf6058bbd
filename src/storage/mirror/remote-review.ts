import type { DeltaChange } from '@/protocol/feed'
import type { StoreTransaction } from '../store/store-transaction'

/** Keeps what the server says of a record while a change made here waits to be sent. */
export function putRemoteReview(
  transaction: StoreTransaction,
  bookId: string,
  change: DeltaChange,
  name = String(change.seq),
) {
  transaction.put('conflicts', {
    id: `remote:${bookId}:${name}`,
    book_id: bookId,
    entity_id: change.entity_id,
    remote: change,
    state: 'REVIEW_REQUIRED',
  })
}
