import { formatLocalDate } from '@/ledger/calendar'
import { isSameMoney } from '@/ledger/capture/same-payment'
import { monthOf } from '@/ledger/dates'
import type { TransactionRow } from '@/ledger/types'
import type { ReceiptDraft } from '@/protocol/picture-drafts'
import { readRecordsOf } from '@/storage/views'

/** An expense of the same day and amount: somebody may have booked the receipt before. */
export function findBooked(
  { occurred_at_local, amounts }: Pick<ReceiptDraft, 'occurred_at_local' | 'amounts'>,
  currency: string,
): TransactionRow | undefined {
  const day = occurred_at_local?.slice(0, 10) ?? formatLocalDate()
  const paid = { amount: amounts.paid_total ?? '', currency }
  return readRecordsOf(monthOf(day)).find(
    (record) => record.type === 'EXPENSE' && record.trans_date === day && isSameMoney(record, paid),
  )
}
