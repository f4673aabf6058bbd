import { setImmediate } from 'node:timers/promises'
import { finishInSlices, type SlicedWork } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import { openJournal, type BookOf } from '../books/journal'
import type { Database } from '../database/database'

/** Others are heard in between. */
export const inTurns = <Result>(work: SlicedWork<Result>) => finishInSlices(work, () => setImmediate())

/** To write it to the disk takes as long again, and more. */
const PORTION_MS = 25

/**
 * Does the same to each of many, in transactions so short that the server hears others in between. Whoever repeats it
 * finishes what was cut off.
 */
export async function inPortions<Item>(
  database: Database,
  items: Iterable<Item>,
  change: (item: Item) => void,
) {
  const waiting = items[Symbol.iterator]()
  let next = waiting.next()
  while (!next.done) {
    const begun = performance.now()
    database.transaction(() => {
      while (!next.done && performance.now() - begun < PORTION_MS) {
        change(next.value)
        next = waiting.next()
      }
    })
    await setImmediate()
  }
}

/**
 * The records of a book from a day on, read day by day while one goes through them: all at once would take too long.
 * Opening balances are none.
 */
export function* recordsByDay(database: Database, book: BookOf, firstDay = ''): Iterable<TransactionRow> {
  const journal = openJournal(database, book)
  const days = database.all<{ trans_date: string }>(
    `SELECT DISTINCT trans_date FROM live
     WHERE book_id = ? AND entity_type = 'transaction' AND trans_date >= ? ORDER BY trans_date`,
    book.id,
    firstDay,
  )
  for (const { trans_date } of days) {
    yield* journal.listDays(trans_date, trans_date).filter(({ is_initial }) => !is_initial)
  }
}

/**
 * What `read` makes of the records of each month, read one after the other so that others are heard in between. A month
 * that has changed meanwhile is read again: a record that moved to another one would stand there twice, or not at all.
 */
export function* readMonths<Part>(
  database: Database,
  book: BookOf,
  days: { first: string; last: string },
  read: (rows: TransactionRow[]) => Part,
): SlicedWork<Part[]> {
  const journal = openJournal(database, book)
  const parts = new Map<string, { state: string; part: Part }>()
  for (;;) {
    const months = listMonths(database, book.id, days)
    const changed = months.filter(({ month, state }) => parts.get(month)?.state !== state)
    if (!changed.length) return months.map(({ month }) => parts.get(month)!.part)
    for (const { month, state, first, last } of changed) {
      parts.set(month, { state, part: read(journal.listDays(first, last)) })
      yield
    }
  }
}

/** The months with records, in their order. Each change of a month gives it another state. */
const listMonths = (database: Database, bookId: string, { first, last }: { first: string; last: string }) =>
  database.all<{ month: string; state: string; first: string; last: string }>(
    `SELECT substr(trans_date, 1, 7) AS month, max(rowid) || ' ' || count(*) AS state,
       min(trans_date) AS first, max(trans_date) AS last
     FROM changes
     WHERE book_id = ? AND entity_type = 'transaction' AND replaced_by IS NULL AND action <> 'DELETE'
       AND trans_date BETWEEN ? AND ?
     GROUP BY month ORDER BY month`,
    bookId,
    first,
    last,
  )
