import type { SentEvent } from '@/protocol/events'
import { findMembership } from '../books/books'
import { openJournal, type EntityType, type Journal } from '../journal/journal'
import type { Database } from '../database/database'
import { isAddressedEvent, touchedIds } from './pushed-event'

/**
 * Sends out again what refused events would have changed, each row once. Their device had shown the changes already, drops
 * its copies with the refusals, and has nothing until the feed brings the rows anew.
 */
export function repeatRows(database: Database, userId: string, refused: SentEvent[]) {
  for (const { journal, type, id } of rowsOf(database, userId, refused)) {
    if (journal.isLive(type, id)) journal.repeat(type, id)
  }
}

/**
 * Sends out again what has changed since these events were booked for the first time. Another device of their sender may
 * have sent them, and this one may have passed over what followed, when it took the whole book anew.
 */
export function repeatChangedRows(database: Database, userId: string, known: SentEvent[]) {
  const own = new Set<string | null>(known.map(({ sync_id }) => sync_id))
  for (const { journal, type, id } of rowsOf(database, userId, known)) {
    const last = journal.lastChange(type, id)
    if (last && !own.has(last.client_mutation_id)) journal.repeat(type, id)
  }
}

interface TouchedRow {
  journal: Journal
  type: EntityType
  id: string
}

function* rowsOf(database: Database, userId: string, events: SentEvent[]): Generator<TouchedRow> {
  const told = new Set<string>()
  for (const event of events) {
    if (!isAddressedEvent(event) || event.entity_type === 'account_adjust') continue
    const { entity_type: type, payload } = event
    const book = findMembership(database, userId, payload.book_id)
    if (!book) continue
    const journal = openJournal(database, book)
    for (const id of touchedIds(event)) {
      const row = `${type} ${id} ${book.id}`
      if (!told.has(row)) yield { journal, type, id }
      told.add(row)
    }
  }
}
