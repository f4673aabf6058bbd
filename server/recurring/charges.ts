import { addDays } from '@/ledger/dates'
import { inBatches, type SlicedWork } from '@/base/slices'
import type { Membership } from '../requests/membership'
import { openJournal } from '../journal/journal'
import { monthsOf } from '../journal/months'
import type { Database } from '../database/database'
import { inTurns } from '../requests/in-turns'
import { isMonitored, listBills, placeWindow, type Bill } from './bills'
import { isNearly, type Charge } from './find-bills'
import { isSamePayee, payeeIn, payeeKey } from './payee'
import { dueAfterCharge, slackOf, windowFrom } from './rhythm'

/** The expenses from `first` to `last`. One without notes is known by its category. */
export function* readCharges(
  database: Database,
  book: Membership,
  first: string,
  last: string,
): SlicedWork<Charge[]> {
  const journal = openJournal(database, book)
  const names = new Map(journal.listLive('category').map(({ id, name }) => [id, name]))
  const charges: Charge[] = []
  for (const month of monthsOf(database, book.id, { first, last })) {
    const rows = journal.listDays(month.first, month.last)
    yield
    yield* inBatches(rows, ({ type, is_initial, notes, category_id, amount_minor, trans_date }) => {
      if (type !== 'EXPENSE' || is_initial) return
      const payee = payeeIn(notes || names.get(category_id ?? '') || '')
      if (payee.length) charges.push({ day: trans_date, amount_minor: amount_minor!, payee })
    })
  }
  return charges
}

/** Moves bills on whose charge is among the records. It is no change that anyone has to know of before their own. */
export async function followCharges(database: Database, book: Membership, today: string) {
  const due = listBills(database, book.id).filter(
    (bill) => isMonitored(bill) && bill.next_start && lookoutOf(bill) <= today,
  )
  if (!due.length) return
  const first = due.map(lookoutOf).sort()[0]!
  const charges = await inTurns(readCharges(database, book, first, today))
  charges.sort((a, b) => (a.day < b.day ? -1 : 1))
  const starts = await inTurns(nextStarts(due, charges))
  database.transaction(() => {
    for (const [bill, next] of starts) {
      if (next === bill.next_start) continue
      const { next_start, next_end } = placeWindow(windowFrom(next, bill.cadence))
      database.run(
        'UPDATE recurring_bills SET next_start = ?, next_end = ? WHERE id = ? AND version = ?',
        next_start,
        next_end,
        bill.id,
        bill.version,
      )
    }
  })
}

/** When the next charge of each bill is due, after those among the records. */
function* nextStarts(due: Bill[], charges: Charge[]): SlicedWork<Map<Bill, string>> {
  const starts = new Map<Bill, string>()
  for (const bill of due) {
    let start = bill.next_start!
    yield* inBatches(charges, (charge) => (start = startAfter(charge, bill, start)))
    starts.set(bill, start)
    yield
  }
  return starts
}

function startAfter(charge: Charge, bill: Bill, start: string): string {
  const isItsCharge =
    addDays(charge.day, slackOf(bill.cadence)) >= start &&
    isNearly(charge.amount_minor, bill.amount_minor) &&
    isSamePayee(payeeKey(charge.payee), bill.payee)
  return isItsCharge ? dueAfterCharge(charge.day, start, bill.cadence) : start
}

/** The first day on which the next charge may come. */
export const lookoutOf = ({ next_start, cadence }: Bill) => addDays(next_start!, -slackOf(cadence))
