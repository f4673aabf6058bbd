import type { SlicedWork } from '@/base/slices'
import { directionOf, isTransferLeg } from '@/ledger/transfer-legs'
import type { TransactionRow } from '@/ledger/types'
import type { Bill } from './read-bills'

/** A bill with the accounts of the book under which it may stand. */
export interface PlacedBill extends Bill {
  account_id: string | null
  /** Whoever pays with a card through an app may note either. */
  app_id?: string
}

/** Two clocks tell of one payment within so many minutes. */
const NEAR = 10

/** These know when somebody paid. The others were typed at any time. */
const EXACT = ['CSV_IMPORT', 'AUTOMATION_NOTIFICATION', 'AI_SCREENSHOT', 'AI_RECEIPT']

/** Whoever leaves all that they type on one account, as it was proposed, says nothing by it of how they paid. */
export function tellAccountsApart(records: TransactionRow[]): boolean {
  const typed = records.filter((record) => record.type === 'EXPENSE' && !isExact(record))
  return new Set(typed.map(({ account_id }) => account_id)).size > 1
}

/**
 * Finds the bills of one day that the book has already, in whatever words. Each record answers for one of them: those of
 * which most speaks for the same payment go first.
 */
export function* findKnown(
  bills: PlacedBill[],
  records: TransactionRow[],
  areAccountsTold: boolean,
): SlicedWork<Set<PlacedBill>> {
  const known = new Set<PlacedBill>()
  const free = new Set(records)
  for (let least = 4; least >= 0; least -= 1) {
    for (const bill of bills) {
      if (!free.size) return known
      if (known.has(bill)) continue
      for (const record of free) {
        if (likeness(bill, record, areAccountsTold) < least) continue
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
function likeness(bill: PlacedBill, record: TransactionRow, areAccountsTold: boolean): number {
  if (directionOf(record) !== bill.type || record.amount_minor !== bill.amount_minor) return -1
  if (bill.isOwn && !isTransferLeg(record)) return -1
  const isSameAccount = bill.account_id && record.account_id && bill.account_id === record.account_id
  if (isSameAccount === false && tellsAccount(record, bill, areAccountsTold)) return -1
  const isNear =
    bill.trans_time && record.trans_time && minutesBetween(bill.trans_time, record.trans_time) <= NEAR
  if (isNear === false && isExact(record)) return -1
  const isSameText = (record.notes ?? '').trim() === bill.notes.trim()
  return [isNear, isSameText, isSameAccount, bill.isOwn].filter(Boolean).length
}

/** Whether a record of this bill could stand on no account but the one that paid. */
function tellsAccount(record: TransactionRow, { app_id }: PlacedBill, areAccountsTold: boolean): boolean {
  if (isTransferLeg(record) || record.source_type === 'CSV_IMPORT') return true
  // A screenshot names no account: its payments lie on the first one.
  return areAccountsTold && record.source_type !== 'AI_SCREENSHOT' && record.account_id !== app_id
}

const isExact = ({ source_type }: TransactionRow) => EXACT.includes(source_type ?? '')
const minutesBetween = (one: string, other: string) => Math.abs(minuteOf(one) - minuteOf(other))
const minuteOf = (time: string) => Number(time.slice(0, 2)) * 60 + Number(time.slice(3, 5))
