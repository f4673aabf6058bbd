import type { OutboxEntity, OutboxEvent } from '@/ledger/outbox-event'
import { eventEntityIds, isMetadataEvent } from '../changes/outbox-order'
import type { ConflictReview } from '../store/conflict-review'

/** Where a review or an event belongs. */
export interface Place {
  key: string
  entity_type: OutboxEntity
  entity_id: string
  batch_id?: string
}

/** Tells to which group an event or a review belongs, given all events of the book. */
export function placeFinder(bookId: string, events: OutboxEvent[]) {
  const representative = linkEntries(events)
  const changes = changesByRecord(events)
  return (event?: OutboxEvent, review?: ConflictReview): Place => {
    const remote = review?.remote
    // The server tells of a deletion without the row. To which transfer that belonged, the change made here knows.
    const change = event ?? (remote && changes.get(remote.entity_id))
    const payload = change?.payload ?? remote?.payload ?? {}
    const entity_type = change?.entity_type ?? (remote?.entity_type as OutboxEntity) ?? 'transaction'
    const id = payload.id || payload.account_id || review?.entity_id || remote?.entity_id || ''
    const entity_id = representative(entity_type, id)
    const isTransfer = entity_type === 'transaction' && payload.type === 'TRANSFER' && payload.batch_id
    return isTransfer
      ? {
          key: `${bookId}:transaction:batch:${payload.batch_id}`,
          entity_type,
          entity_id,
          batch_id: payload.batch_id,
        }
      : { key: `${bookId}:${entity_type}:${entity_id}`, entity_type, entity_id }
  }
}

const changesByRecord = (events: OutboxEvent[]) =>
  new Map(
    events
      .filter((event) => event.entity_type === 'transaction')
      .flatMap((event) => eventEntityIds(event).map((id) => [id, event])),
  )

/** Entries that one event names together, as a new order does, are settled together, under the smallest of their ids. */
function linkEntries(events: OutboxEvent[]) {
  const links = new Map<string, string>()
  const rootOf = (name: string): string => {
    const next = links.get(name)
    return next === undefined ? name : rootOf(next)
  }
  for (const event of events.filter(isMetadataEvent)) {
    const [smallest, ...others] = [
      ...new Set(eventEntityIds(event).map((id) => rootOf(`${event.entity_type}:${id}`))),
    ].sort()
    for (const other of others) links.set(other, smallest!)
  }
  return (kind: OutboxEntity, id: string) => rootOf(`${kind}:${id}`).slice(kind.length + 1)
}
