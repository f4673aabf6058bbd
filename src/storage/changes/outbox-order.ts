import type { OutboxEvent } from '@/ledger/outbox-event'
import type { MetadataKind, TransactionPayload } from '@/ledger/types'

export type RecordEvent = OutboxEvent<'transaction'>
export type EntryEvent = OutboxEvent<MetadataKind>
export type FinancialEvent = OutboxEvent<'transaction' | 'account_adjust'>

/** The one order of outbox events. */
export function compareOutboxEvents(a: OutboxEvent, b: OutboxEvent): number {
  return (
    (a.local_seq ?? 0) - (b.local_seq ?? 0) ||
    a.client_timestamp - b.client_timestamp ||
    Number(a.sync_id > b.sync_id) - Number(a.sync_id < b.sync_id)
  )
}

/** The records, categories or accounts that an event changes. */
export function eventEntityIds({ entity_type, payload }: OutboxEvent): string[] {
  switch (entity_type) {
    case 'transaction':
      return [...new Set([payload.id, ...(payload.related_ids ?? [])])].filter(Boolean)
    case 'category':
    case 'account':
      return payload.orders?.map(({ id }) => id) ?? [payload.id]
    case 'account_adjust':
      return [payload.account_id]
    default:
      return []
  }
}

/** The categories or accounts that an event changes, as `kind:id`. */
export const changedEntries = (event: OutboxEvent): string[] =>
  eventEntityIds(event).map((id) => `${event.entity_type}:${id}`)

/** Of each record, transfer, category or account only the first change can be on its way. */
export function sendingUnit({ payload }: OutboxEvent): string {
  const { batch_id, id, account_id }: Partial<TransactionPayload> = payload
  return batch_id || id || account_id || ''
}

export interface NamedEntry {
  kind: MetadataKind
  id: string
}

/** The categories and accounts that a record or an adjustment stands on. */
export function namedEntries({ payload }: FinancialEvent): NamedEntry[] {
  const { category_id, account_id, transfer }: Partial<TransactionPayload> = payload
  const entries: NamedEntry[] = []
  if (category_id) entries.push({ kind: 'category', id: category_id })
  for (const id of [account_id, transfer?.account_id]) if (id) entries.push({ kind: 'account', id })
  return entries
}

/** The same as `changedEntries` names them. */
export const usedEntries = (event: FinancialEvent): string[] =>
  namedEntries(event).map(({ kind, id }) => `${kind}:${id}`)

/** The event without the mark of who is sending it. */
export function withoutDispatch(event: OutboxEvent): OutboxEvent {
  const { dispatch: _, ...rest } = event
  return rest
}

export const isRefused = ({ state }: OutboxEvent) => state === 'REJECTED'

export const isMetadataEvent = (event: OutboxEvent) =>
  event.entity_type === 'category' || event.entity_type === 'account'

export const isFinancialEvent = (event: OutboxEvent) =>
  event.entity_type === 'transaction' || event.entity_type === 'account_adjust'
