import { canonicalJson } from '@/base/canonical-json'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { normalizeTransaction } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'
import type { RecordEvent } from './outbox-order'

/** What makes two copies of a record the same record in the same state. */
const COMPARED_FIELDS = [
  'id',
  'book_id',
  'type',
  'currency',
  'amount_minor',
  'trans_date',
  'trans_time',
  'account_id',
  'category_id',
  'notes',
  'raw_notes',
  'tag',
  'tags',
  'images',
  'source_type',
  'source_ref',
  'batch_id',
  'business_kind',
  'receipt_item_id',
  'version',
] as const

export function transactionFingerprint(row: TransactionRow): string {
  const normalized = normalizeTransaction(row)
  return canonicalJson(Object.fromEntries(COMPARED_FIELDS.map((field) => [field, normalized[field] ?? null])))
}

/** Like `transactionFingerprint`, where older records write the usual kind and a time without seconds differently. */
export function normalizedTransactionFingerprint(row: TransactionRow): string {
  const { business_kind, trans_time } = row
  return transactionFingerprint({
    ...row,
    business_kind: !business_kind || business_kind === 'NORMAL' ? 'STANDARD' : business_kind,
    trans_time: trans_time?.length === 5 ? `${trans_time}:00` : trans_time,
  })
}

/** The events of one row, in order, and the row that they lead to; null when they delete it. */
export interface EventChain {
  row: TransactionRow | null
  events: RecordEvent[]
}

/** Adds to the events one for each leg of a transfer, so that both legs are looked at. */
export function withTransferLegEvents(events: OutboxEvent[], chains: Map<string, EventChain>): OutboxEvent[] {
  const legs = [...chains.values()].flatMap(({ row, events: [first] }) =>
    row?.type === 'TRANSFER' ? { ...first!, payload: row } : [],
  )
  return [...events, ...legs]
}
