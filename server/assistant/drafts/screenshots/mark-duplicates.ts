import { directionOf } from '@/ledger/transfer-legs'
import type { TransactionRow } from '@/ledger/types'
import type { ImportState } from '@/protocol/picture-drafts'
import type { Journal } from '../../../journal/journal'
import { paymentKey } from '../../../pictures/screenshots/merge-payments'
import type { PaymentRead } from '../../../pictures/screenshots/read-payments'

/** A payment that can be booked. */
export type WholePayment = PaymentRead & Required<Pick<PaymentRead, 'day' | 'kind' | 'amount_minor'>>

export const isWhole = (payment: PaymentRead): payment is WholePayment =>
  Boolean(payment.day && payment.kind && payment.amount_minor)

/** Says on a record which payment it is, whatever its owner changes later. */
export const sourceOf = (payment: PaymentRead) => `screenshot ${paymentKey(payment)}`

/** What the book knows of each payment. A record answers for one of them. */
export function markDuplicates(journal: Journal, payments: PaymentRead[]): ImportState[] {
  const days = payments.flatMap(({ day }) => day ?? []).sort()
  const records = days.length ? journal.listDays(days[0]!, days.at(-1)!) : []
  const takeBooked = takeFrom(records, ({ source_ref }) => source_ref ?? '')
  const booked = payments.map((payment) => isWhole(payment) && takeBooked(sourceOf(payment)))

  const others = records.filter((record) => !booked.includes(record))
  const takeAlike = takeFrom(others, (record) =>
    [record.trans_date, directionOf(record), record.amount_minor].join(' '),
  )
  return payments.map((payment, index) => {
    if (!isWhole(payment)) return 'REJECTED'
    if (booked[index]) return 'DUPLICATE_CONFIRMED'
    const { day, kind, amount_minor } = payment
    return takeAlike([day, kind, amount_minor].join(' ')) ? 'DUPLICATE_SUSPECTED' : 'NEW'
  })
}

/** Gives each record with a key once. */
function takeFrom(records: TransactionRow[], keyOf: (record: TransactionRow) => string) {
  const waiting = new Map<string, TransactionRow[]>()
  for (const record of records) {
    const alike = waiting.get(keyOf(record))
    if (alike) alike.push(record)
    else waiting.set(keyOf(record), [record])
  }
  return (key: string) => waiting.get(key)?.shift()
}
