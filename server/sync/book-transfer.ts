import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import { Rejection, type Booking } from './booking'
import { isId } from './pushed-event'
import {
  bringBackAccount,
  checkRecord,
  mergeRecord,
  rawNotes,
  recordFields,
  shortenNotes,
  withRawNotes,
} from './record-rules'

// The two records of a transfer are made, changed and deleted together.

/** What a change of one leg changes on both. */
const SHARED = ['amount', 'amount_minor', 'trans_date', 'trans_time', 'notes', 'tag', 'tags'] as const

/** What tells the legs apart or joins them, and never changes. */
const FIXED = ['type', 'account_id', 'batch_id', 'business_kind', 'currency'] as const

export function createTransfer({ book, journal }: Booking, payload: TransactionPayload) {
  const { transfer, batch_id, account_id, business_kind } = payload
  const isComplete =
    isId(batch_id) &&
    isId(transfer?.id) &&
    transfer.id !== payload.id &&
    account_id &&
    transfer.account_id &&
    transfer.account_id !== account_id &&
    business_kind === 'TRANSFER_OUT' &&
    !payload.category_id
  if (!isComplete) throw new Rejection('INVALID', '转账必须包含不同账户的完整双腿')
  const legs = [payload.id, transfer.id].map((id) => journal.find('transaction', id)?.row)
  // As with other records, another device may have brought it back.
  if (legs.every((leg) => leg?.batch_id === batch_id && !leg.is_cleared)) {
    for (const leg of legs) journal.repeat('transaction', leg!.id)
    return
  }
  if (legs.some(Boolean) || !journal.isNewBatch(batch_id)) throw new Rejection('EXISTS', '转账批次已存在')

  const { source_type: _, source_ref: __, ...outgoing } = recordFields(payload)
  const { id, account_name } = transfer
  const incoming = {
    ...outgoing,
    id,
    account_id: transfer.account_id,
    account_name,
    business_kind: 'TRANSFER_IN' as const,
  }
  for (const leg of [outgoing, incoming]) {
    const row = withRawNotes(checkRecord({ ...leg, version: 1 }, book.currency))
    bringBackAccount(journal, row.account_id)
    journal.write('transaction', 'CREATE', row)
  }
}

/** Both legs take the change; receipts belong to the one that was named. */
export function updateTransfer(
  { book, journal }: Booking,
  payload: TransactionPayload,
  stored: TransactionRow,
) {
  const isMoved = FIXED.some((field) => payload[field] !== undefined && payload[field] !== stored[field])
  if (isMoved || payload.category_id) throw new Rejection('INVALID', '不能通过单腿更换转账账户或类型')

  for (const leg of journal.legsOf(stored)) {
    const fields = leg.id === stored.id ? [...SHARED, 'images' as const] : SHARED
    const merged = mergeRecord(leg, pick(payload, fields))
    const row = shortenNotes(checkRecord(merged, book.currency), leg)
    if (payload.notes !== undefined || payload.tag !== undefined) row.raw_notes = rawNotes(row)
    journal.write('transaction', 'UPDATE', row)
  }
}

function pick(
  payload: TransactionPayload,
  fields: readonly (keyof TransactionRow)[],
): Partial<TransactionRow> {
  return Object.fromEntries(
    fields.filter((field) => payload[field] !== undefined).map((field) => [field, payload[field]]),
  )
}
