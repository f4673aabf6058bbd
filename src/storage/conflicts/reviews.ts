/*
 * Reads conflict reviews and puts them back into a state that needs a decision. Restoring rewrites
 * reviews of one book in place, while archiving turns refused outbox events into new reviews. Each
 * does its reading and writing in one transaction, so the check and the change see the same
 * ledger.
 */
import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { withoutDispatch } from '../changes/outbox-order'
import { isStaleDispatch, type ConflictReview } from '../store/conflict-review'
import type { LocalStore } from '../store/store'

export const conflicts = (store: LocalStore): Promise<ConflictReview[]> =>
  store.trackedTransaction(['conflicts'], 'readonly', (transaction) => transaction.all('conflicts'))

/** Opens again what an older version had decided by itself. Gives the number of reviews opened. */
export async function restoreUnverifiedConflictReviews(store: LocalStore, bookId: string): Promise<number> {
  if (!bookId) return 0
  return store.trackedTransaction(['conflicts'], 'readwrite', async (transaction) => {
    const reviews = await transaction.allBy('conflicts', 'book_id', bookId)
    let reopened = 0
    for (const review of reviews) {
      const isUnverified = review.state === 'RESOLVED' && review.resolution === 'AUTO_LOCAL_FIRST'
      // Judged apart from the resolution: a review that a person decided may still hold an event
      // with a dead claim.
      const hasStaleClaim = review.event !== undefined && hasLostClaim(review.event)
      if (!isUnverified && !hasStaleClaim) continue
      if (isUnverified) reopened += 1
      // A false condition spreads nothing, so each repair touches its own fields. A review with
      // just a lost claim keeps its state and resolution.
      transaction.put('conflicts', {
        ...review,
        ...(hasStaleClaim && { event: withoutDispatch(review.event!) }),
        ...(isUnverified && {
          state: 'RECOVERY_REQUIRED',
          resolution: 'UNVERIFIED_AUTO_RESOLUTION',
          reopened_at: Date.now(),
        }),
      })
    }
    return reopened
  })
}

/** Moves an outbox in which everything was refused into reviews. */
export async function archiveOutbox(store: LocalStore) {
  await store.trackedTransaction(['outbox', 'conflicts'], 'readwrite', async (transaction) => {
    const events = await transaction.all('outbox')
    // Checked over all events before the first delete. An empty outbox passes and nothing is
    // written.
    if (events.some((event) => event.dispatch || event.state !== 'REJECTED')) {
      throw new Failure('待发送或发送结果未确认的操作不能归档，请先用原操作标识完成同步')
    }
    for (const event of events) {
      // Deletion and review share the transaction, so an event can't vanish from the outbox
      // without its review being kept.
      transaction.delete('outbox', event.sync_id)
      transaction.put('conflicts', {
        id: `archive:${event.sync_id}`,
        book_id: event.book_id,
        event,
        state: 'RECOVERY_REQUIRED',
        created_at: Date.now(),
      })
    }
  })
}

/**
 * A refusal is an answer, so a claim on a refused event is void however young it is.
 */
const hasLostClaim = (event: OutboxEvent) =>
  isStaleDispatch(event) || (event.dispatch !== undefined && event.state === 'REJECTED')
