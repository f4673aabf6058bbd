import type { OutboxEntity, OutboxEvent } from '@/ledger/outbox-event'
import type { MetadataKind, TransactionPayload } from '@/ledger/types'

export type RecordEvent = OutboxEvent<'transaction'>
export type EntryEvent = OutboxEvent<MetadataKind>
export type FinancialEvent = OutboxEvent<'transaction' | 'account_adjust'>

/** The one order of outbox events. */
export function compareOutboxEvents(a: OutboxEvent, b: OutboxEvent): number {
  return (
    (a.local_seq ?? 0) - (b.local_seq ?? 0) ||
    a.client_timestamp - b.client_timestamp ||
    Number(a.sync_id > b.sync_id) - Number(a.sync_id < b.sync_id)
  )
}

/** The records, categories or accounts that an event changes. */
export function eventEntityIds({ entity_type, payload }: OutboxEvent): string[] {
  switch (entity_type) {
    case 'transaction':
      return [...new Set([payload.id, ...(payload.related_ids ?? [])])].filter(Boolean)
    case 'category':
    case 'account':
      return payload.orders?.map(({ id }) => id) ?? [payload.id]
    case 'account_adjust':
      return [payload.account_id]
    default:
      return []
  }
}

export interface NamedEntry {
  kind: MetadataKind
  id: string
}

/** The categories and accounts that a record or an adjustment stands on. */
export function namedEntries({ payload }: FinancialEvent): NamedEntry[] {
  const { category_id, account_id, transfer }: Partial<TransactionPayload> = payload
  const entries: NamedEntry[] = []
  if (category_id) entries.push({ kind: 'category', id: category_id })
  for (const id of [account_id, transfer?.account_id]) if (id) entries.push({ kind: 'account', id })
  return entries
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
    const { batch_id, id, account_id }: Partial<TransactionPayload> = event.payload
    const entity = batch_id || id || account_id || ''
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
  financial: FinancialEvent[]
  adjustment?: OutboxEvent
  /** The first change of an entry. */
  changes: Map<string, OutboxEvent>
  /** Entries that the server does not know in their present form. */
  unsettled: Set<string>
}

const emptyQueue = (): BookQueue => ({ financial: [], changes: new Map(), unsettled: new Set() })

function noteEvent(queue: BookQueue, event: OutboxEvent) {
  if (isMetadataEvent(event)) {
    for (const id of eventEntityIds(event)) {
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
    const names = eventEntityIds(event).map((id) => `${event.entity_type}:${id}`)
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

export const isMetadataEvent = (event: OutboxEvent) =>
  event.entity_type === 'category' || event.entity_type === 'account'

export const isFinancialEvent = (event: OutboxEvent) =>
  event.entity_type === 'transaction' || event.entity_type === 'account_adjust'
