import type { OutboxEvent } from '@/ledger/outbox-event'
import { changedEntries, isMetadataEvent, isRefused, sendingUnit, usedEntries } from './outbox-order'

/** What nobody has decided about in a book. Categories and accounts are named `kind:id`. */
interface Undecided {
  records: Set<string>
  entries: Set<string>
  /** The server knows an entry whose change it refused, but none that it refused as a whole. */
  newEntries: Set<string>
}

/**
 * The refused changes, and those that build on one: they go once a person has decided, which may take days. Nobody else
 * waits for them. What is still on this device would be lost with it.
 */
export function findHeldUp(ordered: OutboxEvent[]): Set<OutboxEvent> {
  const heldUp = new Set<OutboxEvent>()
  const books = new Map<string, Undecided>()
  for (const event of ordered) {
    const known = books.get(event.book_id)
    if (!isRefused(event) && !(known && buildsOn(known, event))) continue
    heldUp.add(event)
    const undecided = known ?? { records: new Set(), entries: new Set(), newEntries: new Set() }
    books.set(event.book_id, undecided)
    if (!isMetadataEvent(event)) undecided.records.add(sendingUnit(event))
    else {
      for (const name of changedEntries(event)) {
        undecided.entries.add(name)
        if (event.action === 'CREATE') undecided.newEntries.add(name)
      }
    }
  }
  return heldUp
}

function buildsOn({ records, entries, newEntries }: Undecided, event: OutboxEvent): boolean {
  if (isMetadataEvent(event)) return changedEntries(event).some((name) => entries.has(name))
  // A balance was counted with all that had been recorded before.
  const isCounted = event.entity_type === 'account_adjust' && records.size > 0
  if (isCounted || records.has(sendingUnit(event))) return true
  return newEntries.size > 0 && usedEntries(event).some((name) => newEntries.has(name))
}
