import type { OutboxEvent } from '@/ledger/outbox-event'
import { eventEntityIds, isMetadataEvent, isRefused, namedEntries, sendingUnit } from './outbox-order'

/**
 * The refused changes, and those that build on one: they go once a person has decided, which may take days. Nobody else
 * waits for them. What is still on this device would be lost with it.
 */
export function findHeldUp(ordered: OutboxEvent[]): Set<OutboxEvent> {
  const heldUp = new Set<OutboxEvent>()
  const undecided = new Set<string>()
  // Mostly there is none.
  const first = ordered.findIndex(isRefused)
  for (const event of first < 0 ? [] : ordered.slice(first)) {
    const nameHere = (matter: string) => `${event.book_id}:${matter}`
    const { needs, leaves } = mattersOf(event)
    if (!isRefused(event) && !needs.some((matter) => undecided.has(nameHere(matter)))) continue
    heldUp.add(event)
    for (const matter of leaves) undecided.add(nameHere(matter))
  }
  return heldUp
}

/** What has to be settled before an event can go, and what stays open until it has gone. */
function mattersOf(event: OutboxEvent): Record<'needs' | 'leaves', string[]> {
  if (isMetadataEvent(event)) {
    const entries = eventEntityIds(event).map((id) => `${event.entity_type}:${id}`)
    // The server knows an entry whose change it refused. Without the entry itself it can take nothing that names it.
    return {
      needs: entries,
      leaves: event.action === 'CREATE' ? [...entries, ...entries.map(newEntry)] : entries,
    }
  }
  const record = `record:${sendingUnit(event)}`
  // A balance was counted with all that had been recorded before.
  const own = event.entity_type === 'account_adjust' ? 'balances' : record
  const named = namedEntries(event).map(({ kind, id }) => newEntry(`${kind}:${id}`))
  return { needs: [own, ...named], leaves: ['balances', record] }
}

const newEntry = (entry: string) => `new ${entry}`
