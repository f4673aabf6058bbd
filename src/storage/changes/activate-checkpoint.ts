import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { checkpointKey, intentKey, stagedCheckpointKey } from '../store/meta-keys'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { compareOutboxEvents } from './outbox-order'
import { intentIds, writeProjectionIntents } from './projection-intents'

/** Puts a complete checkpoint in the place of the active one. */
export async function activateFinancialCheckpoint(
  store: LocalStore,
  bookId: string,
  snapshotId: string,
  guard: () => void,
) {
  await store.trackedTransaction(['meta', 'outbox', 'transactions'], 'readwrite', async (transaction) => {
    const stage = await transaction.meta.value(stagedCheckpointKey(bookId))
    guard()
    if (!stage?.ready || stage.snapshot_id !== snapshotId || stage.count !== stage.total) {
      throw new Failure('财务基线尚未完整')
    }
    const { settled, ...checkpoint } = stage
    transaction.meta.set(checkpointKey(bookId), { ...checkpoint, saved_at: Date.now() })
    // It holds what the feed had brought by then, and what was booked when its download began and not changed anew since.
    for (const { kind, id, sync_id, seq = Infinity } of await transaction.meta.family(intentKey(bookId))) {
      const key = intentKey(bookId, kind, id)
      if (seq <= stage.seq || (sync_id && sync_id === settled[key])) transaction.meta.delete(key)
    }
    await addMissingIntents(transaction, bookId)
  })
}

/** Changes that an older version of the application queued have no intent yet. */
async function addMissingIntents(transaction: StoreTransaction, bookId: string) {
  const [keys, queued] = await Promise.all([
    transaction.meta.keys(intentKey(bookId)),
    transaction.allBy('outbox', 'book_id', bookId),
  ])
  const known = new Set(keys)
  const isMissing = (event: OutboxEvent) =>
    intentIds(event).some((id) => !known.has(intentKey(bookId, event.entity_type, id)))
  const waiting = queued.filter((event) => event.state !== 'REJECTED' && isMissing(event))
  for (const event of waiting.sort(compareOutboxEvents)) await writeProjectionIntents(transaction, event)
}
