import type { OutboxEvent } from '@/ledger/outbox-event'
import { findHeldUp } from '../changes/held-up'
import { compareOutboxEvents, isRefused } from '../changes/outbox-order'
import { isOpenReview } from '../store/conflict-review'
import type { LocalStore } from '../store/store'
import { buildConflictGroups } from './conflict-groups'

/** What the person is told about the way to the server. */
export interface SyncHealth {
  /** Groups that wait for a decision. */
  reviewCount: number
  /** The books that these belong to. */
  reviewBooks: string[]
  /** Events that build on a refused one, and stay on this device until somebody has decided about that. */
  heldUpCount: number
  /** Events on their way, or sent without a reply. */
  unknownCount: number
  /** Events and images that the server lacks. */
  totalCount: number
  attachmentCount: number
}

/** Counts over all books. `outbox` may be given by a caller who holds it already. */
export async function syncHealth(store: LocalStore, outbox?: OutboxEvent[]): Promise<SyncHealth> {
  return store.trackedTransaction(
    ['outbox', 'conflicts', 'local_attachments'],
    'readonly',
    async (transaction) => {
      const [events, reviews, attachmentCount] = await Promise.all([
        outbox ?? transaction.all('outbox'),
        transaction.all('conflicts'),
        transaction.count('local_attachments', 'status', 'PENDING'),
      ])
      const open = reviews.filter(isOpenReview)
      const refused = events.filter(isRefused)
      const books = new Set([...open, ...refused].map((item) => item.book_id))
      const ordered = books.size ? [...events].sort(compareOutboxEvents) : []
      const groups = [...books].flatMap((bookId) => {
        const ofBook = <T extends { book_id: string }>(items: T[]) =>
          items.filter((item) => item.book_id === bookId)
        return buildConflictGroups(bookId, ofBook(ordered), ofBook(open))
      })
      return {
        reviewCount: groups.length,
        reviewBooks: [...new Set(groups.map(({ book_id }) => book_id))],
        heldUpCount: findHeldUp(ordered).size - refused.length,
        unknownCount: events.filter((event) => event.dispatch).length,
        totalCount: events.length + attachmentCount,
        attachmentCount,
      }
    },
  )
}
