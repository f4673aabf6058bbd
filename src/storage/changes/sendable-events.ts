import type { OutboxEntity, OutboxEvent } from '@/ledger/outbox-event'
import { findHeldUp } from './held-up'
import {
  changedEntries,
  compareOutboxEvents,
  isFinancialEvent,
  isMetadataEvent,
  isRefused,
  sendingUnit,
  usedEntries,
  type FinancialEvent,
} from './outbox-order'

/**
 * Chooses what may be sent now, in order. Of each record, transfer, category and account only the first event can go,
 * so one that is refused, on its way or waiting holds back all later changes of the same.
 */
export function selectSendableEvents(events: OutboxEvent[], onlyIds?: Iterable<string>): OutboxEvent[] {
  const ordered = [...events].sort(compareOutboxEvents)
  const isBlocked = buildDependencyGate(ordered)
  const wanted = onlyIds && new Set(onlyIds)
  const seen: Record<string, Partial<Record<OutboxEntity, Set<string>>>> = {}
  return ordered.filter((event) => {
    const unit = sendingUnit(event)
    // A set for each kind: to make one name of all three for each event would take longer than the rest together.
    const others = ((seen[event.book_id] ??= {})[event.entity_type] ??= new Set())
    if (others.has(unit)) return false
    others.add(unit)
    return (!wanted || wanted.has(event.sync_id)) && !isRefused(event) && !event.dispatch && !isBlocked(event)
  })
}

/** Tells which events must wait for others, given all events in outbox order. */
function buildDependencyGate(ordered: OutboxEvent[]): (event: OutboxEvent) => boolean {
  const heldUp = findHeldUp(ordered)
  const books = new Map<string, BookQueue>()
  for (const event of ordered) {
    let queue = books.get(event.book_id)
    if (!queue) books.set(event.book_id, (queue = emptyQueue()))
    noteEvent(queue, event, heldUp.has(event))
  }
  return (event) => {
    const queue = books.get(event.book_id)
    return queue !== undefined && mustWait(queue, event)
  }
}

/**
 * What others in a book may have to wait for. Categories and accounts are named `kind:id`. What waits for a person holds
 * back only what builds on it.
 */
interface BookQueue {
  /** The first record or adjustment. */
  financial?: OutboxEvent
  /** The first adjustment that will go by itself. */
  adjustment?: OutboxEvent
  /** Records and adjustments that will go by themselves, in order. */
  leaving: FinancialEvent[]
  /** The first change of an entry. */
  changes: Map<string, OutboxEvent>
  /** Entries that the server does not know, or will know in another form before long. */
  unsettled: Set<string>
}

const emptyQueue = (): BookQueue => ({ leaving: [], changes: new Map(), unsettled: new Set() })

function noteEvent(queue: BookQueue, event: OutboxEvent, isHeldUp: boolean) {
  if (isMetadataEvent(event)) {
    for (const name of changedEntries(event)) {
      if (!queue.changes.has(name)) queue.changes.set(name, event)
      const isRenamed = event.action === 'UPDATE' && !event.payload.orders && !isHeldUp
      if (event.action === 'CREATE' || isRenamed) queue.unsettled.add(name)
    }
  } else if (isFinancialEvent(event)) {
    queue.financial ??= event
    if (isHeldUp) return
    queue.leaving.push(event)
    if (event.entity_type === 'account_adjust') queue.adjustment ??= event
  }
}

function mustWait(queue: BookQueue, event: OutboxEvent): boolean {
  const isLaterThan = (other: OutboxEvent | undefined) =>
    other !== undefined && compareOutboxEvents(other, event) < 0

  if (isMetadataEvent(event)) {
    const names = changedEntries(event)
    const isUsed = (name: string) => names.includes(name)
    return (
      names.some((name) => isLaterThan(queue.changes.get(name))) ||
      (event.action === 'DELETE' && isLaterThan(queue.leaving.find((use) => usedEntries(use).some(isUsed))))
    )
  }
  if (!isFinancialEvent(event)) return false
  return (
    isLaterThan(event.entity_type === 'account_adjust' ? queue.financial : queue.adjustment) ||
    (queue.unsettled.size > 0 && usedEntries(event).some((name) => queue.unsettled.has(name)))
  )
}
