import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { normalizeTransaction } from '@/ledger/records'
import { OUTBOX_SEQ } from '../store/meta-keys'
import type { MetaRecord, StoreName } from '../store/schema'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { mutateAdjustment } from './mutate-adjustment'
import { mutateMetadata } from './mutate-metadata'
import { mutateRecord, type EditHook } from './mutate-record'
import { isFinancialEvent, isMetadataEvent } from './outbox-order'
import { putIntents, type LeftRows } from './projection-intents'
import { checkReferences } from './references'

/** Ties the booking of a captured payment to the capture itself: both are written, or neither is. */
export interface CaptureMutationGuard {
  /** Where the capture is kept. */
  key: string
  /** Throws when the capture may no longer be booked. */
  assert(capture: unknown, event: OutboxEvent): void
  commit(capture: unknown, event: OutboxEvent): { value: unknown; pendingKey: string; index?: MetaRecord }
}

let editHook: EditHook | undefined

/** Sets what else happens in the transaction that changes a record. */
export function onTransactionEdited(hook: EditHook | undefined) {
  editHook = hook
}

/**
 * Books one change and its place in the outbox, or neither. What the server would refuse later is refused here. The
 * event is filled in as it is stored.
 */
export function mutate(store: LocalStore, event: OutboxEvent, captureGuard?: CaptureMutationGuard) {
  const stores: StoreName[] = ['transactions', 'outbox', 'meta']
  // The balance is worked out anew from every record before it is corrected.
  if (event.entity_type === 'account_adjust') stores.push('projection_rows')
  return store.trackedTransaction(stores, 'readwrite', (transaction) =>
    mutateInTransaction(transaction, event, captureGuard, editHook),
  )
}

/** Like `mutate`, as a part of a larger transaction. */
export async function mutateInTransaction(
  transaction: StoreTransaction,
  event: OutboxEvent,
  captureGuard?: CaptureMutationGuard,
  hook?: EditHook,
) {
  if (!event.book_id || !event.sync_id || !event.payload) {
    throw new Failure('缺少账本或操作标识，账目尚未保存')
  }
  if (captureGuard && !guardsEvent(captureGuard, event)) {
    throw new Failure('自动采集守卫不能用于其他记账操作')
  }
  if (event.entity_type === 'transaction' && event.action === 'CREATE') {
    event.payload = normalizeTransaction(event.payload)
  }

  const capture = captureGuard && (await transaction.meta.record(captureGuard.key))?.value
  captureGuard?.assert(capture, event)

  const [lastSeq = 0, left] = await Promise.all([
    transaction.meta.value(OUTBOX_SEQ),
    writeChange(transaction, event, hook),
    isFinancialEvent(event) && event.action !== 'DELETE' && checkReferences(transaction, event),
  ])
  event.local_seq = lastSeq + 1
  transaction.meta.set(OUTBOX_SEQ, event.local_seq)
  if (captureGuard) commitCapture(transaction, captureGuard, capture, event)
  if (event.replayed) return
  transaction.add('outbox', event)
  putIntents(transaction, event, left)
}

async function writeChange(
  transaction: StoreTransaction,
  event: OutboxEvent,
  hook?: EditHook,
): Promise<LeftRows> {
  if (isMetadataEvent(event)) return mutateMetadata(transaction, event)
  if (event.entity_type === 'transaction') return mutateRecord(transaction, event, hook)
  if (event.entity_type === 'account_adjust') return mutateAdjustment(transaction, event)
  return new Map()
}

const guardsEvent = ({ key }: CaptureMutationGuard, event: OutboxEvent) =>
  event.entity_type === 'transaction' &&
  event.action === 'CREATE' &&
  event.payload.source_type === 'AUTOMATION_NOTIFICATION' &&
  key.startsWith(`capture:${event.book_id}:`)

function commitCapture(
  transaction: StoreTransaction,
  guard: CaptureMutationGuard,
  capture: unknown,
  event: OutboxEvent,
) {
  const { value, pendingKey, index } = guard.commit(capture, event)
  transaction.meta.put({ key: guard.key, value })
  transaction.meta.delete(pendingKey)
  if (index) transaction.meta.put(index)
}
