/*
 * Writes the history entry that goes with a balance correction and later changes its state. Both
 * functions work in the caller's transaction and find the entry by book and `sync_id`, so the log
 * and the event it describes stand or fall together.
 */
import { formatMinorUnits } from '@/ledger/money'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { adjustmentLogKey } from '../store/meta-keys'
import type { AdjustmentLog } from '../store/meta-values'
import type { StoreTransaction } from '../store/store-transaction'

export function addAdjustmentLog(
  transaction: StoreTransaction,
  { sync_id, book_id, client_timestamp, payload }: OutboxEvent<'account_adjust'>,
) {
  const { account_id, currency, new_balance, new_balance_minor, expected_balance_minor, remark } = payload
  // Negative when less was counted than expected: 8000 - 8750 gives -750, shown as -7.50 in CNY.
  const diff = new_balance_minor - expected_balance_minor
  transaction.meta.add(adjustmentLogKey(book_id, sync_id), {
    id: sync_id,
    account_id,
    book_id,
    currency,
    previous_balance: formatMinorUnits(expected_balance_minor, currency),
    new_balance,
    diff_amount: formatMinorUnits(diff, currency),
    previous_balance_minor: expected_balance_minor,
    new_balance_minor,
    diff_amount_minor: diff,
    remark,
    state: 'PENDING',
    created_at: new Date(client_timestamp).toISOString(),
  })
}

/** Notes on the log of a balance adjustment what became of it. Other events have none. */
export async function setAdjustmentLogState(
  transaction: StoreTransaction,
  { entity_type, book_id, sync_id }: OutboxEvent,
  state: AdjustmentLog['state'],
) {
  if (entity_type !== 'account_adjust') return
  const key = adjustmentLogKey(book_id, sync_id)
  const log = await transaction.meta.value(key)
  // Without a log there is nothing to mark, and none is created here.
  if (log) transaction.meta.set(key, { ...log, state })
}
