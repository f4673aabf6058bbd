import type { SentEvent } from '@/protocol/events'
import { findMembership } from '../books/books'
import { openJournal } from '../journal/journal'
import type { Database } from '../database/database'
import { isAddressedEvent, touchedIds } from './pushed-event'

/**
 * Sends out again what refused events would have changed, each row once. Their device had shown the changes already, drops
 * its copies with the refusals, and has nothing until the feed brings the rows anew.
 */
export function repeatRows(database: Database, userId: string, refused: SentEvent[]) {
  const told = new Set<string>()
  for (const event of refused) {
    if (!isAddressedEvent(event) || event.entity_type === 'account_adjust') continue
    const { entity_type, payload } = event
    const book = findMembership(database, userId, payload.book_id)
    if (!book) continue
    const journal = openJournal(database, book)
    for (const id of touchedIds(event)) {
      const row = `${entity_type} ${id} ${book.id}`
      if (!told.has(row) && journal.isLive(entity_type, id)) journal.repeat(entity_type, id)
      told.add(row)
    }
  }
}
