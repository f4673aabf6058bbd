import { formatMinorUnits } from '@/ledger/money'
import type { OutboxEvent } from '@/ledger/types'
import type { BalanceAdjustment } from './outbox-payloads'
import type { StoreTransaction } from '../store/store-transaction'

/** What a person reads later about a balance that they corrected. */
export interface AdjustmentLog {
  id: string
  account_id: string
  book_id: string
  currency: string
  previous_balance: string
  new_balance: string
  diff_amount: string
  previous_balance_minor: number
  new_balance_minor: number
  diff_amount_minor: number
  remark: string
  /** `ARCHIVED` when a conflict decision took the correction back. */
  state: 'PENDING' | 'SYNCED' | 'REJECTED' | 'ARCHIVED'
  created_at: string
}

/** Without a `syncId`: what the keys of the book's logs begin with. */
export const adjustmentLogKey = (bookId: string, syncId = '') => `adjustment-log:${bookId}:${syncId}`

export function addAdjustmentLog(transaction: StoreTransaction, event: OutboxEvent) {
  const { sync_id, book_id, client_timestamp } = event
  const { account_id, currency, new_balance, new_balance_minor, expected_balance_minor, remark } =
    event.payload as BalanceAdjustment
  const diff = new_balance_minor - expected_balance_minor
  const log: AdjustmentLog = {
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
  }
  transaction.meta.add({ key: adjustmentLogKey(book_id, sync_id), value: log })
}

/** Notes on the log of a balance adjustment what became of it. Other events have none. */
export async function setAdjustmentLogState(
  transaction: StoreTransaction,
  { entity_type, book_id, sync_id }: OutboxEvent,
  state: AdjustmentLog['state'],
) {
  if (entity_type !== 'account_adjust') return
  const key = adjustmentLogKey(book_id, sync_id)
  const log = await transaction.meta.value<AdjustmentLog>(key)
  if (log) transaction.meta.set(key, { ...log, state })
}
