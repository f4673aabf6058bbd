import { Failure } from '@/base/failure'
import type { OutboxAction, OutboxEntity, OutboxEvent, OutboxPayloads } from '@/ledger/outbox-event'
import { storedUserId } from '@/platform/app-storage'
import { getActiveBookId } from './active-book'
import { mutate, type CaptureMutationGuard } from './changes/mutate'
import { selectSendableEvents } from './changes/sendable-events'
import { plainCopy } from './plain-copy'
import { ensureSession, runInSessionQueue } from './session'
import { perOutbox } from './session-memory'
import type { LocalStore } from './store/store'
import { notifyOutboxChanged } from './sync-bus'

/** Makes a change of the active book and queues it for the server. */
export async function enqueueMutation<Entity extends OutboxEntity = 'transaction'>(
  action: OutboxAction,
  payload: Partial<OutboxPayloads[Entity]>,
  entity: Entity = 'transaction' as Entity,
  captureGuard?: CaptureMutationGuard,
): Promise<OutboxEvent<Entity>> {
  const bookId = payload.book_id || getActiveBookId()
  if (!bookId || bookId !== getActiveBookId()) {
    throw new Failure('账本尚未就绪或已切换，请联网加载账本后重试')
  }
  const event = newEvent(action, { ...payload, book_id: bookId }, entity)
  await runInSessionQueue((store) => mutate(store, event, captureGuard), notifyOutboxChanged)
  return structuredClone(event) as OutboxEvent<Entity>
}

/** A change as it enters the outbox. */
export const newEvent = <Entity extends OutboxEntity = 'transaction'>(
  action: OutboxAction,
  payload: Partial<OutboxPayloads[Entity]> & { book_id: string },
  entity: Entity = 'transaction' as Entity,
) =>
  ({
    sync_id: crypto.randomUUID(),
    action,
    entity_type: entity,
    book_id: payload.book_id,
    payload: plainCopy(payload as object),
    client_timestamp: Date.now(),
    retry_count: 0,
    state: 'PENDING',
  }) as OutboxEvent

/** Runs a write of the caller's own, and tells everyone when it touched events. */
export const mutateWithStore = <T>(write: (store: LocalStore) => Promise<T>): Promise<T> =>
  runInSessionQueue(write, (touched) => {
    if (touched.sync_ids?.length !== 0) notifyOutboxChanged(touched)
  })

/** Every change that the server has not taken, refused ones too, in order. */
export const listOutbox = (): OutboxEvent[] => (storedUserId() ? structuredClone(ensureSession().outbox) : [])

export const countSendableEvents = () => (storedUserId() ? sendableEvents(ensureSession()).length : 0)

/** Whether changes of the active book are still to be booked: also those on their way, or behind one that was refused. */
export const hasUnsentEvents = () =>
  Boolean(storedUserId()) &&
  ensureSession().outbox.some(({ book_id, state }) => state !== 'REJECTED' && book_id === getActiveBookId())

/** What may be sent now, in order. */
export const sendableEvents = perOutbox((outbox) => selectSendableEvents(outbox))
