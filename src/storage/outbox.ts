import { Failure } from '@/ledger/failure'
import type { OutboxAction, OutboxEntity, OutboxEvent } from '@/ledger/types'
import { storedUserId } from '@/platform/app-storage'
import { getActiveBookId } from './active-book'
import { mutate, type CaptureMutationGuard } from './changes/mutate'
import { selectSendableEvents } from './changes/outbox-order'
import type { OutboxPayloads } from './changes/outbox-payloads'
import { plainCopy } from './plain-copy'
import { ensureSession, runInSessionQueue } from './session'
import { perOutbox, touchedRows } from './session-memory'
import type { RowKey } from './store/snapshot'
import type { LocalStore } from './store/store'
import { notifyOutboxChanged } from './sync-bus'

/** Makes a change of the active book and queues it for the server. */
export async function enqueueMutation<Entity extends OutboxEntity = 'transaction'>(
  action: OutboxAction,
  payload: Partial<OutboxPayloads[Entity]>,
  entity: Entity = 'transaction' as Entity,
  captureGuard?: CaptureMutationGuard,
): Promise<OutboxEvent> {
  const bookId = payload.book_id || getActiveBookId()
  if (!bookId || bookId !== getActiveBookId()) {
    throw new Failure('账本尚未就绪或已切换，请联网加载账本后重试')
  }
  const event: OutboxEvent = {
    sync_id: crypto.randomUUID(),
    action,
    entity_type: entity,
    book_id: bookId,
    payload: plainCopy({ ...payload, book_id: bookId }),
    client_timestamp: Date.now(),
    retry_count: 0,
    state: 'PENDING',
  }
  const rowKeys: RowKey[] = []
  const syncIds = [event.sync_id]
  await runInSessionQueue(
    async (store) => {
      await mutate(store, event, captureGuard)
      rowKeys.push(...touchedRows(event))
    },
    { rowKeys, syncIds },
  )
  notifyOutboxChanged(rowKeys, syncIds)
  return structuredClone(event)
}

/** Runs a write of the caller's own, which names in the two lists the rows and events that it touched. */
export async function mutateWithStore<T>(
  write: (store: LocalStore, rowKeys: RowKey[], syncIds: string[]) => Promise<T>,
): Promise<T> {
  const rowKeys: RowKey[] = []
  const syncIds: string[] = []
  const result = await runInSessionQueue((store) => write(store, rowKeys, syncIds), { rowKeys, syncIds })
  if (syncIds.length) notifyOutboxChanged(rowKeys, syncIds)
  return result
}

/** Every change that the server has not taken, refused ones too, in order. */
export const listOutbox = (): OutboxEvent[] => (storedUserId() ? structuredClone(ensureSession().outbox) : [])

export const countSendableEvents = () => (storedUserId() ? sendableEvents(ensureSession()).length : 0)

/** What may be sent now, in order. */
export const sendableEvents = perOutbox((outbox) => selectSendableEvents(outbox))
