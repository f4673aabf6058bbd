import type { ProjectionIntent } from '@/ledger/checkpoint'
import type { OutboxEntity, OutboxEvent } from '@/ledger/types'
import { entryDraftKey } from './entry-lists'
import { eventEntityIds, metadataEventIds } from './outbox-order'
import type { StoreTransaction } from '../store/store-transaction'

/** What a change leaves of each row, category or account that it touched, by id. */
export type LeftRows = Map<string, unknown>

/** Without an id: what the keys of all intents of that book begin with. */
export const intentKey = (bookId: string, kind?: OutboxEntity, id = '') =>
  `projection-intent:${bookId}:${kind ? `${kind}:${id}` : ''}`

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
export function intentIds(event: OutboxEvent): string[] {
  switch (event.entity_type) {
    case 'transaction':
      return eventEntityIds(event)
    case 'account':
      return metadataEventIds(event)
    case 'category':
      return event.action === 'DELETE' ? metadataEventIds(event) : []
    case 'account_adjust':
      return [event.payload.account_id]
    default:
      return []
  }
}

async function presentRow(transaction: StoreTransaction, event: OutboxEvent, id: string): Promise<unknown> {
  const { book_id, entity_type, payload } = event
  if (entity_type === 'transaction') return transaction.get('transactions', [book_id, id])
  if (entity_type === 'account_adjust') return payload.adjustment_schema === 1 ? payload : null
  return (await transaction.meta.value(entryDraftKey(book_id, entity_type, id)))?.row
}
