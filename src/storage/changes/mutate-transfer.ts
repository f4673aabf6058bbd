/*
 * Creates, edits and deletes both rows of a transfer inside the caller's transaction. Creation
 * splits one payload into two rows, while an edit or a deletion starts from one leg and finds its
 * partner through the batch. Those two also put the ids of the legs into `event.payload`, so the
 * event names every row it touched. Creation and edits make their checks before the first write.
 */
import { Failure } from '@/base/failure'
import { mergeTagPatch } from '@/ledger/tags'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import type { StoreTransaction } from '../store/store-transaction'
import type { RecordEvent } from './outbox-order'
import type { LeftRows } from './projection-intents'

// A transfer is two rows with one `batch_id`: money leaves one account and reaches another. They change together.

/** The kinds of the two rows, for a transfer and for a settlement between family members. */
export const TRANSFER_PAIRS = ['TRANSFER_IN,TRANSFER_OUT', 'SETTLEMENT_IN,SETTLEMENT_OUT']

/**
 * A patch may repeat the stored value of these fields; only a different one is refused.
 */
const FIXED_FIELDS = ['type', 'account_id', 'batch_id', 'currency', 'business_kind'] as const

export async function createTransfer(
  transaction: StoreTransaction,
  { payload }: RecordEvent,
): Promise<LeftRows> {
  if (!isCompleteTransfer(payload)) throw new Failure('转账必须包含不同账户的完整双腿')
  // Any row in the batch counts here, whatever its type.
  if ((await batchLegs(transaction, payload)).length) throw new Failure('转账批次已存在')

  const legs = newLegs(payload)
  for (const leg of legs) transaction.add('transactions', leg)
  return byId(legs)
}

/** Both rows of a new transfer. */
export function newLegs(payload: TransactionPayload): TransactionRow[] {
  // `transfer` and `related_ids` describe the pair and are taken out, so neither ends up in a
  // stored row.
  const { transfer, related_ids: _, ...record } = payload
  const { id, account_id, account_name } = transfer!
  const outgoing: TransactionRow = {
    ...record,
    amount: Number(record.amount),
    version: 1,
    sync_status: 'pending',
  }
  // Both legs carry the same positive amount, and the direction lies in `business_kind` alone. The
  // first keeps the payload's TRANSFER_OUT, which isCompleteTransfer has required.
  return [outgoing, { ...outgoing, id, account_id, account_name, business_kind: 'TRANSFER_IN' }]
}

/** Writes the changed `event.payload` to both rows; `patch` is the change as the person made it. */
export async function updateTransfer(
  transaction: StoreTransaction,
  event: RecordEvent,
  patch: TransactionPayload,
  stored: TransactionRow,
): Promise<LeftRows> {
  const movesElsewhere = FIXED_FIELDS.some(
    (field) => patch[field] !== undefined && patch[field] !== stored[field],
  )
  if (movesElsewhere || patch.category_id) throw new Failure('不能通过单腿更换转账账户或类型')
  const legs = await batchLegs(transaction, stored)
  if (!isCompletePair(legs, stored)) throw new Failure('转账双腿不完整，请先核对')

  // The payload keeps the version that the change was based on; changedLeg adds one for the rows,
  // so an event with version 1 leaves both legs at 2.
  const payload = { ...event.payload, related_ids: legs.map((leg) => leg.id) }
  event.payload = payload
  const changed = legs.map((leg) => changedLeg(leg, payload))
  for (const leg of changed) transaction.put('transactions', leg)
  return byId(changed)
}

/** What a change of one row makes of this one. Receipts belong to the row that was named. */
export function changedLeg(leg: TransactionRow, payload: TransactionPayload): TransactionRow {
  const { amount, amount_minor, trans_date, trans_time, notes, images } = payload
  // The account, the currency and the kind come from the leg itself, since the payload describes
  // only the leg that was named.
  return {
    ...leg,
    ...mergeTagPatch(payload, leg),
    ...(leg.id === payload.id && images !== undefined && { images }),
    amount: Number(amount),
    amount_minor,
    trans_date,
    trans_time,
    notes,
    version: payload.version! + 1,
    sync_status: 'pending',
  }
}

export async function deleteTransfer(transaction: StoreTransaction, event: RecordEvent): Promise<LeftRows> {
  const { payload } = event
  const legs = (await batchLegs(transaction, payload)).filter((leg) => leg.type === 'TRANSFER')
  for (const leg of legs) transaction.delete('transactions', [leg.book_id, leg.id])
  // The named id comes first and stays even if no leg is found. The set removes its second
  // appearance: `in` with legs `in` and `out` gives two ids.
  event.payload = { ...payload, related_ids: [...new Set([payload.id, ...legs.map((leg) => leg.id)])] }
  return new Map()
}

const batchLegs = (transaction: StoreTransaction, { book_id, batch_id }: TransactionRow) =>
  transaction.allBy('transactions', 'book_batch', [book_id, batch_id!])

const byId = (rows: TransactionRow[]): LeftRows => new Map(rows.map((row) => [row.id, row]))

export function isCompleteTransfer(payload: TransactionPayload): boolean {
  const { id, account_id, transfer, related_ids = [] } = payload
  // The order of `related_ids` matters: the outgoing id, then the incoming one. A list with just
  // `out` fails.
  return Boolean(
    payload.batch_id &&
    payload.business_kind === 'TRANSFER_OUT' &&
    !payload.category_id &&
    account_id &&
    transfer?.id &&
    transfer.account_id &&
    transfer.id !== id &&
    transfer.account_id !== account_id &&
    related_ids.length === 2 &&
    related_ids[0] === id &&
    related_ids[1] === transfer.id,
  )
}

function isCompletePair(legs: TransactionRow[], { version, currency }: TransactionRow): boolean {
  const kinds = legs.map((leg) => leg.business_kind).sort()
  // Sorting makes the order of the rows irrelevant. A lone leg or a third row in the batch gives a
  // string that matches no pair, so both legs exist when their accounts are compared. Equal
  // versions show that they have changed together so far.
  return (
    TRANSFER_PAIRS.includes(kinds.join()) &&
    legs[0]!.account_id !== legs[1]!.account_id &&
    legs.every((leg) => leg.type === 'TRANSFER' && leg.version === version && leg.currency === currency)
  )
}
