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
    await dropSettledIntents(transaction, settled)
    await addMissingIntents(transaction, bookId)
  })
}

/** A change that was made anew since the download began is not in it, and keeps its intent. */
async function dropSettledIntents(transaction: StoreTransaction, settled: Record<string, string>) {
  await Promise.all(
    Object.entries(settled).map(async ([key, syncId]) => {
      const intent = await transaction.meta.record(key)
      if (intent?.value.sync_id === syncId) transaction.meta.delete(key)
    }),
  )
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
