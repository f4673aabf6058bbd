import type { MetadataKind, OutboxEntity, OutboxEvent } from '@/ledger/types'

/** The one order of outbox events. */
export function compareOutboxEvents(a: OutboxEvent, b: OutboxEvent): number {
  return (
    (a.local_seq ?? 0) - (b.local_seq ?? 0) ||
    a.client_timestamp - b.client_timestamp ||
    Number(a.sync_id > b.sync_id) - Number(a.sync_id < b.sync_id)
  )
}

/** The categories, accounts or records that an event changes. */
export function eventEntityIds(event: OutboxEvent): string[] {
  if (isMetadataEvent(event)) return metadataEventIds(event)
  return [...new Set<string>([event.payload.id, ...(event.payload.related_ids ?? [])])].filter(Boolean)
}

export function metadataEventIds({ payload }: OutboxEvent): string[] {
  const ids: string[] = payload.orders?.map((order: { id: string }) => order.id) ?? [
    payload.id || payload.account_id,
  ]
  return ids.filter(Boolean)
}

export interface NamedEntry {
  kind: MetadataKind
  id: string
}

/** The categories and accounts that a record or an adjustment stands on. */
export function namedEntries({ payload }: OutboxEvent): NamedEntry[] {
  const entries: NamedEntry[] = [
    { kind: 'category', id: payload.category_id },
    { kind: 'account', id: payload.account_id },
    { kind: 'account', id: payload.transfer?.account_id },
  ]
  return entries.filter((entry) => entry.id)
}

/**
 * Chooses what may be sent now, in order. Of each record, transfer, category and account only the first event can go,
 * so one that is refused, on its way or waiting holds back all that follow it.
 */
export function selectSendableEvents(events: OutboxEvent[], onlyIds?: Iterable<string>): OutboxEvent[] {
  const ordered = [...events].sort(compareOutboxEvents)
  const isBlocked = buildDependencyGate(ordered)
  const wanted = onlyIds && new Set(onlyIds)
  const seen: Record<string, Partial<Record<OutboxEntity, Set<string>>>> = {}
  return ordered.filter((event) => {
    const { batch_id, id, account_id } = event.payload
    const entity: string = batch_id || id || account_id
    // A set for each kind: to make one name of all three for each event would take longer than the rest together.
    const others = ((seen[event.book_id] ??= {})[event.entity_type] ??= new Set())
    if (others.has(entity)) return false
    others.add(entity)
    return (
      (!wanted || wanted.has(event.sync_id)) &&
      event.state !== 'REJECTED' &&
      !event.dispatch &&
      !isBlocked(event)
    )
  })
}

/** Tells which events must wait for others, given all events in outbox order. */
export function buildDependencyGate(ordered: OutboxEvent[]): (event: OutboxEvent) => boolean {
  const books = new Map<string, BookQueue>()
  for (const event of ordered) {
    let queue = books.get(event.book_id)
    if (!queue) books.set(event.book_id, (queue = emptyQueue()))
    noteEvent(queue, event)
  }
  return (event) => {
    const queue = books.get(event.book_id)
    return queue !== undefined && mustWait(queue, event)
  }
}

/** What others in a book may have to wait for. Categories and accounts are named `kind:id`. */
interface BookQueue {
  /** Records and adjustments, in order. */
  financial: OutboxEvent[]
  adjustment?: OutboxEvent
  /** The first change of an entry. */
  changes: Map<string, OutboxEvent>
  /** Entries that the server does not know in their present form. */
  unsettled: Set<string>
}

const emptyQueue = (): BookQueue => ({ financial: [], changes: new Map(), unsettled: new Set() })

function noteEvent(queue: BookQueue, event: OutboxEvent) {
  if (isMetadataEvent(event)) {
    for (const id of metadataEventIds(event)) {
      const name = `${event.entity_type}:${id}`
      if (!queue.changes.has(name)) queue.changes.set(name, event)
      if (event.action !== 'DELETE' && !event.payload.orders) queue.unsettled.add(name)
    }
  } else if (isFinancialEvent(event)) {
    queue.financial.push(event)
    if (event.entity_type === 'account_adjust') queue.adjustment ??= event
  }
}

function mustWait(queue: BookQueue, event: OutboxEvent): boolean {
  const isLaterThan = (other: OutboxEvent | undefined) =>
    other !== undefined && compareOutboxEvents(other, event) < 0

  if (isMetadataEvent(event)) {
    const names = metadataEventIds(event).map((id) => `${event.entity_type}:${id}`)
    const isUsed = ({ kind, id }: NamedEntry) => names.includes(`${kind}:${id}`)
    return (
      names.some((name) => isLaterThan(queue.changes.get(name))) ||
      (event.action === 'DELETE' &&
        isLaterThan(queue.financial.find((use) => namedEntries(use).some(isUsed))))
    )
  }
  if (!isFinancialEvent(event)) return false
  const isUnsettled = ({ kind, id }: NamedEntry) => queue.unsettled.has(`${kind}:${id}`)
  return (
    isLaterThan(event.entity_type === 'account_adjust' ? queue.financial[0] : queue.adjustment) ||
    (queue.unsettled.size > 0 && namedEntries(event).some(isUnsettled))
  )
}

/** The event without the mark of who is sending it. */
export function withoutDispatch(event: OutboxEvent): OutboxEvent {
  const { dispatch: _, ...rest } = event
  return rest
}

export const isMetadataEvent = ({ entity_type }: OutboxEvent) =>
  entity_type === 'category' || entity_type === 'account'

export const isFinancialEvent = ({ entity_type }: OutboxEvent) =>
  entity_type === 'transaction' || entity_type === 'account_adjust'
