import type { OutboxEvent } from '@/ledger/outbox-event'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { compareOutboxEvents, isMetadataEvent, type EntryEvent } from '@/storage/changes/outbox-order'
import type { OfflineRecoveryEvidence } from '@/storage/claims/evidence'

/**
 * What a package has of categories and accounts that the server does not know yet. They stand for themselves and can be
 * sent as they are. One that was deleted again stays: records may name it.
 */
export function newEntryChanges(events: OutboxEvent[], { results }: OfflineRecoveryEvidence): EntryEvent[] {
  const missing = new Set(
    results.flatMap(({ sync_id, state, matched_request }) =>
      state === 'NOT_RECEIVED' && matched_request ? sync_id : [],
    ),
  )
  const waiting = events.filter(isMetadataEvent).filter(({ sync_id }) => missing.has(sync_id))
  const made = new Set(waiting.flatMap(({ action, payload }) => (action === 'CREATE' ? payload.id : [])))
  return waiting
    .filter(({ action, payload }) => made.has(payload.id) && action !== 'DELETE' && !payload.orders)
    .sort(compareOutboxEvents)
}

/** The evidence as it will be once the server has booked these changes. */
export function asIfBooked(
  { results, snapshot, ...evidence }: OfflineRecoveryEvidence,
  changes: EntryEvent[],
): OfflineRecoveryEvidence {
  const booked = new Set(changes.map(({ sync_id }) => sync_id))
  const rowsOf = <Row>(kind: EntryEvent['entity_type']) =>
    changes
      .filter(({ entity_type, action }) => entity_type === kind && action === 'CREATE')
      .map(({ payload }) => ({ ...payload.data, id: payload.id, book_id: payload.book_id }) as Row)
  return {
    ...evidence,
    results: results.map((result) =>
      booked.has(result.sync_id) ? { ...result, state: 'COMPLETED' } : result,
    ),
    snapshot: {
      ...snapshot,
      categories: [...snapshot.categories, ...rowsOf<CategoryRow>('category')],
      accounts: [...snapshot.accounts, ...rowsOf<AccountRow>('account')],
    },
  }
}
