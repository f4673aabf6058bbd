import type { SentEvent } from '@/protocol/events'
import { findMembership } from '../books/books'
import { openJournal } from '../books/journal'
import type { Database } from '../database/database'
import { isAddressedEvent, touchedIds } from './pushed-event'

/**
 * Sends out again what a refused event would have changed. Its device had shown the change already, drops its copy with the
 * refusal, and has nothing until the feed brings the row anew.
 */
export function repeatRows(database: Database, userId: string, event: SentEvent) {
  if (!isAddressedEvent(event) || event.entity_type === 'account_adjust') return
  const book = findMembership(database, userId, event.payload.book_id)
  if (!book) return
  const journal = openJournal(database, book.id)
  for (const id of touchedIds(event)) {
    if (journal.findLive(event.entity_type, id)) journal.repeat(event.entity_type, id)
  }
}
