import { formatLocalMonth } from '@/ledger/calendar'
import { monthAfter, monthOf } from '@/ledger/dates'
import type { RecurringBillQuota } from '@/protocol/recurring-bills'
import type { Membership } from '../requests/membership'
import type { Database } from '../database/database'
import { inTurns } from '../requests/in-turns'
import { Refusal } from '../requests/refusal'
import { addBill, listBills, placeWindow, updateBill, type Bill } from './bills'
import { followCharges, lookoutOf, readCharges } from './charges'
import { findBills, isNearly, type FoundBill } from './find-bills'
import { isSamePayee } from './payee'
import { windowFrom } from './rhythm'

const MONTHLY_LIMIT = 5

/** A yearly bill has to be seen twice. */
const MONTHS_BACK = 25

/** Looks for bills among the records, and adds those that the book does not know yet. */
export async function detectBills(database: Database, book: Membership, today: string) {
  assertLeft(database, book.user_id)
  await followCharges(database, book, today)
  const first = `${monthAfter(monthOf(today), -MONTHS_BACK)}-01`
  const charges = await inTurns(readCharges(database, book, first, today))
  const found = await inTurns(findBills(charges, today))
  database.transaction(() => {
    countDetection(database, book.user_id)
    const known = listBills(database, book.id)
    const ended = new Set(known.filter((one) => !found.some((bill) => isKnownAs(one, bill))))
    const fresh = found.filter((bill) => !known.some((one) => isKnownAs(one, bill)))
    // The newest come first, and so the largest of these.
    for (const bill of fresh.sort((a, b) => a.amount_minor - b.amount_minor)) {
      const { merchant_name, payee, amount_minor, cadence, due } = bill
      const price = { amount_minor, ...placeWindow(windowFrom(due, cadence)) }
      const former = [...ended].find((one) => isContinuedBy(one, bill))
      if (former) {
        ended.delete(former)
        updateBill(database, former, price)
      } else {
        const details = { merchant_name, payee, cadence, ...price }
        addBill(database, book.id, { ...details, state: 'ACTIVE', created_by_ai: 1 })
      }
    }
  })
}

/** What was deleted does not come back at another price. */
const isKnownAs = (known: Bill, { payee, amount_minor }: FoundBill) =>
  isSamePayee(known.payee, payee) &&
  (known.state === 'CANCELLED' || isNearly(known.amount_minor, amount_minor))

/** A new price is charged from the day on which the former one was due. */
const isContinuedBy = (ended: Bill, { payee, cadence, since }: FoundBill) =>
  isSamePayee(ended.payee, payee) &&
  ended.cadence === cadence &&
  Boolean(ended.next_start) &&
  since >= lookoutOf(ended)

export function readQuota(database: Database, userId: string): RecurringBillQuota {
  const query = 'SELECT count FROM bill_detections WHERE asked_by = ? AND month = ?'
  const used = database.get<{ count: number }>(query, userId, formatLocalMonth())?.count ?? 0
  return { monthly_limit: MONTHLY_LIMIT, used_this_month: used, remaining: MONTHLY_LIMIT - used }
}

function assertLeft(database: Database, userId: string) {
  if (readQuota(database, userId).remaining > 0) return
  throw new Refusal(
    429,
    `本月 AI 智能挖掘额度已用完（每月限 ${MONTHLY_LIMIT} 次）。下月将自动刷新，期间您仍可随时手动添加与编辑周期账单！`,
  )
}

/** Counts what has run. Of several at once, the last ones may find nothing left. */
function countDetection(database: Database, userId: string) {
  assertLeft(database, userId)
  database.run(
    'INSERT INTO bill_detections VALUES (?, ?, 1) ON CONFLICT DO UPDATE SET count = count + 1',
    userId,
    formatLocalMonth(),
  )
}
