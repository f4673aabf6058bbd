import type { ProjectionIntent } from '@/ledger/checkpoint'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { entryDraftKey, intentKey } from '../store/meta-keys'
import type { StoreTransaction } from '../store/store-transaction'
import { eventEntityIds } from './outbox-order'

/** What a change leaves of each row, category or account that it touched, by id. */
export type LeftRows = Map<string, unknown>

export function putIntents(transaction: StoreTransaction, event: OutboxEvent, left: LeftRows, acked = false) {
  const { book_id, entity_type: kind, sync_id } = event
  for (const id of intentIds(event)) {
    const intent = { kind, id, row: left.get(id) ?? null, sync_id, acked } as ProjectionIntent
    transaction.meta.set(intentKey(book_id, kind, id), intent)
  }
}

/** Like `putIntents`, with what the store holds now. */
export async function writeProjectionIntents(
  transaction: StoreTransaction,
  event: OutboxEvent,
  acked = false,
) {
  const ids = intentIds(event)
  const rows = await Promise.all(ids.map((id) => presentRow(transaction, event, id)))
  putIntents(transaction, event, new Map(ids.map((id, index) => [id, rows[index]])), acked)
}

/** A new or renamed category changes no balance; a deleted one may still be named by a budget. */
export const intentIds = (event: OutboxEvent): string[] =>
  event.entity_type === 'category' && event.action !== 'DELETE' ? [] : eventEntityIds(event)

async function presentRow(
  transaction: StoreTransaction,
  { book_id, entity_type, payload }: OutboxEvent,
  id: string,
): Promise<unknown> {
  if (entity_type === 'transaction') return transaction.get('transactions', [book_id, id])
  if (entity_type === 'account_adjust') return payload.adjustment_schema === 1 ? payload : null
  return (await transaction.meta.value(entryDraftKey(book_id, entity_type, id)))?.row
}
