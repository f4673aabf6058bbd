import type { SlicedWork } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import type { Bill } from './read-bills'

/** A bill whose account was found in the book, as far as the file names it. */
export type PlacedBill = Bill & { account_id: string | null }

/** Two clocks tell of one payment within so many minutes. */
const NEAR = 10

/** Who typed a record did so at any time. These know when the money was moved. */
const ON_TIME = ['CSV_IMPORT', 'AUTOMATION_NOTIFICATION', 'AI_SCREENSHOT', 'AI_RECEIPT']

/**
 * Finds the bills of one day that the book has already, in whatever words. Each record answers for one of them: those of
 * which most speaks for the same payment go first.
 */
export function* findKnown(bills: PlacedBill[], records: TransactionRow[]): SlicedWork<Set<PlacedBill>> {
  const known = new Set<PlacedBill>()
  const free = new Set(records)
  for (let least = 3; least >= 0; least -= 1) {
    for (const bill of bills) {
      if (!free.size) return known
      if (known.has(bill)) continue
      for (const record of free) {
        if (likeness(bill, record) < least) continue
        known.add(bill)
        free.delete(record)
        break
      }
      yield
    }
  }
  return known
}

/** How much more than the amount speaks for one payment; less than nothing when they are two. */
function likeness(bill: PlacedBill, record: TransactionRow): number {
  if (record.type !== bill.type || record.amount_minor !== bill.amount_minor) return -1
  const isSameAccount = record.account_id && bill.account_id && record.account_id === bill.account_id
  if (isSameAccount === false) return -1
  const isNear =
    bill.trans_time && record.trans_time && minutesBetween(bill.trans_time, record.trans_time) <= NEAR
  if (isNear === false && ON_TIME.includes(record.source_type ?? '')) return -1
  const isSameText = (record.notes ?? '').trim() === bill.notes.trim()
  return [isNear, isSameText, isSameAccount].filter(Boolean).length
}

const minutesBetween = (one: string, other: string) => Math.abs(minuteOf(one) - minuteOf(other))
const minuteOf = (time: string) => Number(time.slice(0, 2)) * 60 + Number(time.slice(3, 5))
