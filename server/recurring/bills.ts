import { randomUUID } from 'node:crypto'
import { formatLocalDate, validateDate } from '@/ledger/calendar'
import { addDays } from '@/ledger/dates'
import { Failure } from '@/base/failure'
import { toMinorUnits } from '@/ledger/money'
import type {
  BillCadence,
  BillWindow,
  RecurringBill,
  RecurringBillPatch,
  RecurringBillRequest,
} from '@/protocol/recurring-bills'
import { shownAmount } from '../accounting/amounts'
import type { Membership } from '../requests/membership'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { payeeIn, payeeKey } from './payee'
import { dueAfter, windowFrom } from './rhythm'

export interface Bill {
  id: string
  version: number
  merchant_name: string
  /** By which its charges are known among the records. */
  payee: string
  amount_minor: number
  cadence: BillCadence
  next_start: string | null
  next_end: string | null
  state: RecurringBill['state']
  created_by_ai: 0 | 1
}

export type NewBill = Omit<Bill, 'id' | 'version'>

const STATES = { pause: 'PAUSED', resume: 'CONFIRMED', cancel: 'CANCELLED' } as const

export const isMonitored = ({ state }: Bill) => state === 'ACTIVE' || state === 'CONFIRMED'

/** All that ever returned in a book, deleted bills included. The newest first. */
export const listBills = (database: Database, bookId: string) =>
  database.all<Bill>('SELECT * FROM recurring_bills WHERE book_id = ? ORDER BY position DESC', bookId)

export function describeBill(bill: Bill, currency: string): RecurringBill {
  const { id, version, merchant_name, amount_minor, cadence, next_start, next_end, state } = bill
  return {
    id,
    version,
    merchant_name,
    amount_median: shownAmount(BigInt(amount_minor), currency),
    cadence,
    next_window: next_start && next_end ? { start: next_start, end: next_end } : null,
    state,
    created_by_ai: Boolean(bill.created_by_ai),
  }
}

export function addBill(database: Database, bookId: string, bill: NewBill): Bill {
  const added = { ...bill, id: randomUUID(), version: 1 }
  database.run(
    `INSERT INTO recurring_bills
       (id, book_id, merchant_name, payee, amount_minor, cadence, next_start, next_end, state, created_by_ai)
     VALUES (@id, @bookId, @merchant_name, @payee, @amount_minor, @cadence, @next_start, @next_end, @state,
       @created_by_ai)`,
    { ...added, bookId },
  )
  return added
}

/** A bill that someone enters. */
export function enterBill(database: Database, book: Membership, request: RecurringBillRequest): Bill {
  const details = readDetails(request, book.currency)
  return addBill(database, book.id, {
    next_start: null,
    next_end: null,
    ...details,
    payee: payeeKey(payeeIn(details.merchant_name)),
    state: 'CONFIRMED',
    created_by_ai: 0,
  })
}

/** Whoever saw an older version of the bill has to look again first. */
export function changeBill(
  database: Database,
  book: Membership,
  id: string,
  { action, version, ...details }: RecurringBillPatch,
): Bill {
  const bill = listBills(database, book.id).find((one) => one.id === id)
  // Only a deletion may come again, whose answer was lost.
  const isGone = bill?.state === 'CANCELLED' && action !== 'cancel'
  if (!bill || isGone) throw new Refusal(404, '这项周期账单已不存在')
  if (version !== undefined && version !== bill.version) {
    throw new Refusal(409, '这项周期账单已在别处修改，请重新打开后再试')
  }
  const read = readDetails(details, book.currency)
  return updateBill(database, bill, {
    ...read,
    // Charges of a bill that was found are known by what the records say, whatever people call it.
    ...(read.merchant_name && !bill.created_by_ai && { payee: payeeKey(payeeIn(read.merchant_name)) }),
    ...(action && { state: STATES[action] }),
    ...(action === 'resume' && resumeWindow(bill)),
  })
}

export function updateBill(database: Database, bill: Bill, changes: Partial<NewBill>): Bill {
  const changed = { ...bill, ...changes, version: bill.version + 1 }
  database.run(
    `UPDATE recurring_bills SET version = @version, merchant_name = @merchant_name, payee = @payee,
       amount_minor = @amount_minor, cadence = @cadence, next_start = @next_start, next_end = @next_end,
       state = @state
     WHERE id = @id`,
    { ...changed },
  )
  return changed
}

function readDetails<Details extends Omit<RecurringBillPatch, 'action' | 'version'>>(
  { merchant_name, amount, cadence, next_window }: Details,
  currency: string,
) {
  return {
    ...(merchant_name && { merchant_name: merchant_name.trim() }),
    ...(amount && { amount_minor: toMinorUnits(amount, currency) }),
    ...(cadence && { cadence }),
    ...(next_window && readWindow(next_window)),
  } as Pick<Bill, 'merchant_name' | 'amount_minor' | 'cadence'>
}

function readWindow({ start, end }: BillWindow) {
  if (validateDate(start) > validateDate(end)) throw new Failure('开始日期不能晚于结束日期')
  return { next_start: start, next_end: end }
}

/** Nobody asks about what was due during the pause. */
function resumeWindow({ next_start, next_end, cadence }: Bill) {
  const yesterday = addDays(formatLocalDate(), -1)
  if (!next_start || next_end! > yesterday) return {}
  return placeWindow(windowFrom(dueAfter(yesterday, next_start, cadence), cadence))
}

export const placeWindow = ({ start, end }: BillWindow) => ({ next_start: start, next_end: end })
