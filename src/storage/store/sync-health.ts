/*
 * Sums up how far the outbox, conflicts and images of a ledger are from being settled with the
 * server. `syncHealth` reads the three stores in one transaction, finds the books that have an
 * open review or a rejected event, and lets `buildConflictGroups` form the groups book by book.
 * The remaining functions give plain counts for one store or one book.
 */
import type { OutboxEvent } from '@/ledger/types'
import { buildConflictGroups } from '../conflicts/conflict-groups'
import { isOpenReview } from '../conflicts/conflict-review'
import { compareOutboxEvents } from '../changes/outbox-order'
import { answer } from './request'
import type { LocalStore } from './store'

/** What the person is told about the way to the server. */
export interface SyncHealth {
  /** Groups that wait for a decision. */
  reviewCount: number
  /** Events on their way, or sent without a reply. */
  unknownCount: number
  /** Events and images that the server lacks. */
  totalCount: number
  /**
   * Images still `PENDING`; `totalCount` includes them already, so the two must not be added.
   */
  attachmentCount: number
}

/** Counts over all books. `outbox` may be given by a caller who holds it already. */
export async function syncHealth(store: LocalStore, outbox?: OutboxEvent[]): Promise<SyncHealth> {
  return store.trackedTransaction(
    ['outbox', 'conflicts', 'local_attachments'],
    'readonly',
    async (transaction) => {
      // An `outbox` that was passed in goes through `Promise.all` as it is. It is then as old as
      // the caller's copy, while reviews and images are read now.
      const [events, reviews, attachmentCount] = await Promise.all([
        outbox ?? transaction.all('outbox'),
        transaction.all('conflicts'),
        answer(transaction.store('local_attachments').index('status').count('PENDING')),
      ])
      const open = reviews.filter(isOpenReview)
      const refused = events.filter((event) => event.state === 'REJECTED')
      // A book with both open reviews and refused events appears once, so its groups are not
      // counted twice.
      const books = new Set([...open, ...refused].map((item) => item.book_id))
      // Sorting works in place, so a copy keeps the caller's array in its order. With no book to
      // look at, the sort is saved.
      const ordered = books.size ? [...events].sort(compareOutboxEvents) : []
      let reviewCount = 0
      for (const bookId of books) {
        // Filtering keeps the order, so each book's events arrive sorted without another sort.
        const ofBook = <T extends { book_id: string }>(items: T[]) =>
          items.filter((item) => item.book_id === bookId)
        reviewCount += buildConflictGroups(bookId, ofBook(ordered), ofBook(open)).length
      }
      // The counts overlap: 4 events, one of them with a `dispatch`, and 2 pending images give
      // `unknownCount` 1, `totalCount` 6 and `attachmentCount` 2.
      return {
        reviewCount,
        unknownCount: events.filter((event) => event.dispatch).length,
        totalCount: events.length + attachmentCount,
        attachmentCount,
      }
    },
  )
}

export const countOutbox = (store: LocalStore): Promise<number> =>
  store.transaction(['outbox'], 'readonly', (transaction) => answer(transaction.store('outbox').count()))

export interface StorageCounts {
  transactions: number
  book_transactions: number
  outbox: number
}

export function storageCounts(store: LocalStore, bookId: string): Promise<StorageCounts> {
  return store.trackedTransaction(['transactions', 'outbox'], 'readonly', async (transaction) => {
    const rows = transaction.store('transactions')
    const [transactions, book_transactions, outbox] = await Promise.all([
      answer(rows.count()),
      answer(rows.index('book_id').count(bookId)),
      answer(transaction.store('outbox').count()),
    ])
    return { transactions, book_transactions, outbox }
  })
}
