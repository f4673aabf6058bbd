import { canonicalJson } from '@/base/canonical-json'
import { compareTexts } from '@/base/compare-texts'
import { Failure } from '@/base/failure'
import type { OutboxEntity, OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionRow } from '@/ledger/types'
import type { DeltaChange } from '@/protocol/feed'
import { findHeldUp } from '../changes/held-up'
import { compareOutboxEvents, eventEntityIds, isRefused } from '../changes/outbox-order'
import { isOpenReview, isStaleDispatch, type ConflictReview } from '../store/conflict-review'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { placeFinder, type Place } from './conflict-places'

/** All that a person has to settle at once: of one record, transfer, category or account. Never stored. */
export interface ConflictGroup {
  key: string
  book_id: string
  entity_type: OutboxEntity
  entity_id: string
  /** The transfer whose two records the group holds. */
  batch_id?: string
  entity_ids: string[]
  events: OutboxEvent[]
  reviews: ConflictReview[]
  /** The newest change of the server for each record. */
  latest_remote: DeltaChange[]
  local_records: TransactionRow[]
  /** Everything above as text: a decision holds only while it stays the same. */
  revision: string
  /** The events that the outbox still holds. */
  active_sync_ids: string[]
  can_resolve: boolean
  blocked_reason?: string
}

const IN_FLIGHT =
  '操作仍在发送中或上次发送结果尚未确认，请先用原操作标识完成同步。崩溃遗留发送标识需要服务端确认，不能直接重提。'
const STALE_DISPATCH = '发送状态已过期，可点击解锁按钮重新查询服务端状态。'
const UNSETTLED = '尚有发送结果不确定的原操作，请先同步至明确成功或拒绝，再重新读取云端快照。'

/** A group while its members are gathered. */
interface OpenGroup extends Place {
  events: OutboxEvent[]
  reviews: ConflictReview[]
}

interface Waiting {
  /** The events that the outbox holds. */
  held: Set<string>
  /** Those of them that wait for a decision. */
  heldUp: Set<OutboxEvent>
}

/** What a person has to settle in a book. */
export async function listConflictGroups(store: LocalStore, bookId: string): Promise<ConflictGroup[]> {
  if (!bookId) throw new Failure('请先选择账本')
  return store.trackedTransaction(
    ['transactions', 'outbox', 'conflicts'],
    'readonly',
    async (transaction) => {
      const [events, reviews] = await Promise.all([
        transaction.allBy('outbox', 'book_id', bookId),
        transaction.allBy('conflicts', 'book_id', bookId),
      ])
      const ordered = events.sort(compareOutboxEvents)
      const groups = buildConflictGroups(bookId, ordered, reviews)
      return buildConflictGroups(bookId, ordered, reviews, await readGroupRows(transaction, groups))
    },
  )
}

/** Gathers the open reviews of a book and the refused events, with the waiting events that build on them. */
export function buildConflictGroups(
  bookId: string,
  outbox: OutboxEvent[],
  allReviews: ConflictReview[],
  rows: TransactionRow[] = [],
): ConflictGroup[] {
  const reviews = allReviews.filter(isOpenReview)
  if (!reviews.length && !outbox.some(isRefused)) return []

  const held = new Set(outbox.map((event) => event.sync_id))
  const kept = reviews.flatMap(({ event }) => (event && !held.has(event.sync_id) ? event : []))
  const events = [...outbox, ...new Map(kept.map((event) => [event.sync_id, event])).values()]
  const locate = placeFinder(bookId, events)

  const groups = new Map<string, OpenGroup>()
  const open = (place: Place): OpenGroup => {
    const group = groups.get(place.key) ?? { ...place, events: [], reviews: [] }
    groups.set(place.key, group)
    return group
  }
  const heldUp = findHeldUp(outbox)
  const known = reviews.filter((review) => isKnownHere(review, outbox))
  for (const review of reviews) {
    const place = locate(review.event, review)
    if (place.entity_id && !known.includes(review)) open(place).reviews.push(review)
  }
  for (const event of events.filter(isRefused)) open(locate(event))
  for (const event of events) {
    const place = locate(event)
    const group = groups.get(place.key) ?? groupNaming(groups, place)
    group?.events.push(event)
  }
  for (const review of known) groups.get(locate(review.event, review).key)?.reviews.push(review)
  return [...groups.values()]
    .sort((a, b) => compareTexts(a.key, b.key))
    .map((group) => completeGroup(bookId, group, { held, heldUp }, rows))
}

/** The records that the groups concern, each once. */
async function readGroupRows(transaction: StoreTransaction, groups: ConflictGroup[]) {
  const found = await Promise.all(
    groups.flatMap(({ book_id, entity_ids, batch_id }) => [
      ...entity_ids.map((id) => transaction.all('transactions', IDBKeyRange.only([book_id, id]))),
      batch_id ? transaction.allBy('transactions', 'book_batch', [book_id, batch_id]) : [],
    ]),
  )
  return [...new Map(found.flat().map((row) => [row.id, row])).values()]
}

/**
 * A change of the server on which the waiting event already builds, such as the echo of an own earlier edit, needs no
 * decision. Its review stays all the same: should the event be refused, the record is restored from it.
 */
function isKnownHere({ remote }: ConflictReview, outbox: OutboxEvent[]): boolean {
  if (!remote) return false
  const next = outbox
    .filter((event) => event.entity_type === 'transaction')
    .find((event) => !isRefused(event) && eventEntityIds(event).includes(remote.entity_id))
  if (!next) return false
  const { version = Infinity } = remote.payload ?? {}
  return remote.client_mutation_id === next.sync_id || version <= (next.payload.version ?? 0)
}

function groupNaming(groups: Map<string, OpenGroup>, { entity_type, entity_id }: Place) {
  return [...groups.values()].find(
    (group) =>
      group.entity_type === entity_type &&
      group.reviews.some(({ event }) => event && eventEntityIds(event).includes(entity_id)),
  )
}

function completeGroup(
  bookId: string,
  group: OpenGroup,
  waiting: Waiting,
  rows: TransactionRow[],
): ConflictGroup {
  const { key, entity_type, entity_id, batch_id } = group
  const events = group.events.sort(compareOutboxEvents)
  const reviews = group.reviews.sort((a, b) => compareTexts(a.id, b.id))
  const entity_ids = sortedIds([
    entity_id,
    ...events.flatMap(eventEntityIds),
    ...reviews.map((review) => review.entity_id ?? review.remote?.entity_id),
  ])
  const local_records = rows
    .filter((row) => entity_ids.includes(row.id) || (batch_id && row.batch_id === batch_id))
    .sort((a, b) => compareTexts(a.id, b.id))
  const blocked_reason = blockedReason(events, reviews, waiting)
  return {
    key,
    book_id: bookId,
    entity_type,
    entity_id,
    ...(batch_id && { batch_id }),
    entity_ids,
    events,
    reviews,
    latest_remote: latestRemote(reviews),
    local_records,
    revision: canonicalJson({ events, reviews, local: local_records }),
    active_sync_ids: events.map((event) => event.sync_id).filter((id) => waiting.held.has(id)),
    can_resolve: !blocked_reason,
    ...(blocked_reason && { blocked_reason }),
  }
}

/** Nothing can be decided while the server may still book one of the changes. */
function blockedReason(
  events: OutboxEvent[],
  reviews: ConflictReview[],
  { held, heldUp }: Waiting,
): string | undefined {
  const isInFlight = events.some((event) => !isRefused(event) && event.dispatch && !isStaleDispatch(event))
  if (isInFlight) return IN_FLIGHT

  const firstRefused = events.findIndex(isRefused)
  const before = firstRefused < 0 ? events : events.slice(0, firstRefused)
  // What waits for another decision does not go before: this one need not wait for that.
  const isSettled = !before.some((event) => held.has(event.sync_id) && !heldUp.has(event))
  const needsDecision =
    firstRefused >= 0 ||
    before.some((event) => heldUp.has(event)) ||
    reviews.some(({ state }) => state === 'RECOVERY_REQUIRED')
  if (isSettled && needsDecision) return undefined
  return events.some((event) => event.dispatch) ? STALE_DISPATCH : UNSETTLED
}

function latestRemote(reviews: ConflictReview[]): DeltaChange[] {
  const byEntity = new Map<string, DeltaChange>()
  for (const { remote } of reviews) {
    if (remote && remote.seq > (byEntity.get(remote.entity_id)?.seq ?? 0))
      byEntity.set(remote.entity_id, remote)
  }
  return [...byEntity.values()].sort((a, b) => compareTexts(a.entity_id, b.entity_id))
}

const sortedIds = (ids: (string | undefined)[]) => [...new Set(ids.flatMap((id) => id || []))].sort()
