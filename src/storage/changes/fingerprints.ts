import { canonicalJson } from '@/base/canonical-json'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { normalizeTransaction } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'
import type { RecordEvent } from './outbox-order'

/**
 * Whether copies of one record in one state agree in a field. What need not agree follows from other fields, or only one
 * side knows it.
 */
const IS_COMPARED: Record<keyof TransactionRow, boolean> = {
  id: true,
  book_id: true,
  type: true,
  business_kind: true,
  currency: true,
  amount: false,
  amount_minor: true,
  trans_date: true,
  trans_time: true,
  account_id: true,
  account_name: false,
  category_id: true,
  category_name: false,
  category_icon: false,
  notes: true,
  raw_notes: true,
  tag: true,
  tags: true,
  images: true,
  source_type: true,
  source_ref: true,
  batch_id: true,
  receipt_item_id: true,
  version: true,
  is_deleted: false,
  is_initial: false,
  created_at: false,
  sync_status: false,
  creator_id: false,
  creator_name: false,
  creator_emoji: false,
  settlement: false,
}

const COMPARED_FIELDS = (Object.keys(IS_COMPARED) as (keyof TransactionRow)[]).filter(
  (field) => IS_COMPARED[field],
)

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
