import { Failure } from '@/base/failure'
import type { OutboxAction, OutboxEntity, OutboxEvent, OutboxPayloads } from '@/ledger/outbox-event'
import { MISSING, rightTo, type Right } from '@/ledger/rights'
import { getActiveBookId } from '@/storage/active-book'
import type { CaptureMutationGuard } from '@/storage/changes/mutate'
import { enqueueMutation } from '@/storage/outbox'
import { getCachedBooks } from './books'

/** What the person reads who lacks a right in a book. Nothing while they have it, as far as this device knows. */
export function refusalTo(right: Right, bookId = getActiveBookId()): string {
  const book = getCachedBooks().find(({ id }) => id === bookId)
  return book?.rights?.[right] === false ? MISSING[right] : ''
}

/** The road of every change of the open book. What the server would refuse for want of a right is not even stored. */
export async function changeBook<Entity extends OutboxEntity = 'transaction'>(
  action: OutboxAction,
  payload: Partial<OutboxPayloads[Entity]>,
  entity: Entity = 'transaction' as Entity,
  captureGuard?: CaptureMutationGuard,
): Promise<OutboxEvent<Entity>> {
  const refusal = refusalTo(rightTo(action, entity))
  if (refusal) throw new Failure(refusal)
  return enqueueMutation(action, payload, entity, captureGuard)
}
