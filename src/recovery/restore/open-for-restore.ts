import { Failure } from '@/base/failure'
import { finishInSlices } from '@/base/slices'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { loadOfflineClaimState } from '@/link/recovery/load-book-state'
import { readOfflineRecoveryEvidence } from '@/link/recovery/read-evidence'
import { syncNow } from '@/link/sync/sync-engine'
import { compareOutboxEvents, eventEntityIds } from '@/storage/changes/outbox-order'
import type { RestorePlan } from '@/storage/claims/restore-plan'
import { digestOfState } from '@/storage/conflicts/book-state'
import { buildConflictGroups } from '@/storage/conflicts/conflict-groups'
import type { OwnPlan } from '../confirm-plan'
import { openOwnPackage, type OwnerRefusals } from '../package/open-own-package'
import type { PackageData } from '../package/recovery-package'
import { PLAN_VALID_MS } from '../reported-plans'

const MOST_RECORDS = 1000
const MOST_EVENTS = 500

/** What is said to somebody for whom a package can't be looked through. */
interface Refusals extends OwnerRefusals {
  tooMany: string
}

/** What a kept package holds of the active book, and how it stands with the server. */
export async function openForRestore(packageId: string, refusals: Refusals) {
  const { identity, data, current } = await openOwnPackage(packageId, refusals)
  const { userId: user_id, bookId: book_id } = identity

  /** Asks the server about these records, and this device about the book. */
  async function lookUp(ids: string[]) {
    const original_events = changesOf(data, book_id, ids)
    if (ids.length > MOST_RECORDS || original_events.length > MOST_EVENTS) throw new Failure(refusals.tooMany)
    // What waits here goes first, and what others did is here before the two are compared.
    await current(syncNow())
    const evidence = await current(readOfflineRecoveryEvidence(book_id, original_events, identity, ids))
    const state = await current(loadOfflineClaimState(book_id))
    const expected_state = await current(finishInSlices(digestOfState(state)))
    const expires_at = Date.now() + PLAN_VALID_MS
    const plan: OwnPlan = {
      package_digest: packageId,
      user_id,
      book_id,
      expected_state,
      original_events,
      evidence,
      expires_at,
      identity,
    }
    return { plan, state, waiting: waitingRecords(plan), disputed: disputedRecords(data, book_id) }
  }
  return { book_id, data, lookUp }
}

/** What was done to records on the other device, and the server had not yet confirmed there. */
function changesOf(data: PackageData, bookId: string, ids: string[]): OutboxEvent[] {
  const concerned = new Set(ids)
  return inBook(data.outbox_events, bookId)
    .filter(({ entity_type }) => entity_type === 'transaction')
    .filter((event) => eventEntityIds(event).some((id) => concerned.has(id)))
}

/** The records of which something in the package is still to be booked. */
function waitingRecords({ original_events, evidence }: RestorePlan): Set<string> {
  const booked = evidence.results.filter(({ state }) => state === 'COMPLETED')
  const done = new Set(booked.map(({ sync_id }) => sync_id))
  return new Set(original_events.filter(({ sync_id }) => !done.has(sync_id)).flatMap(eventEntityIds))
}

/** Those about which the person has still to decide. */
function disputedRecords(data: PackageData, bookId: string): Set<string> {
  const events = inBook(data.outbox_events, bookId).sort(compareOutboxEvents)
  const questions = buildConflictGroups(bookId, events, inBook(data.conflicts, bookId))
  return new Set(questions.flatMap(({ entity_ids }) => entity_ids))
}

export const inBook = <Packed extends { book_id: string }>(records: Packed[], bookId: string) =>
  records.filter(({ book_id }) => book_id === bookId)
