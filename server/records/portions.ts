import type { TransactionRow } from '@/ledger/types'
import { openJournal, type BookOf } from '../journal/journal'
import { requireMembership } from '../books/require-book'
import { assertMay } from '../books/rights'
import type { Right } from '@/ledger/rights'
import type { Database } from '../database/database'
import { pause, PORTION_MS } from '../requests/in-turns'

/** Does the same to each of many in a book. It ends when the person loses the right to it. */
export const inPortions = <Item>(
  { database, book, right }: { database: Database; book: BookOf; right: Right },
  items: Iterable<Item>,
  change: (item: Item) => void,
) =>
  changeInPortions(database, items, change, () =>
    assertMay(requireMembership(database, book.user_id, book.id), right),
  )

/**
 * Does the same to each of many, in transactions so short that the server hears others in between. Whoever repeats it
 * finishes what was cut off.
 */
export async function changeInPortions<Item>(
  database: Database,
  items: Iterable<Item>,
  change: (item: Item) => void,
  check = () => {},
) {
  const waiting = items[Symbol.iterator]()
  let next = waiting.next()
  while (!next.done) {
    const begun = performance.now()
    database.transaction(() => {
      check()
      while (!next.done && performance.now() - begun < PORTION_MS) {
        change(next.value)
        next = waiting.next()
      }
    })
    await pause()
  }
}

/**
 * The records of a book, read day by day while one goes through them: all at once would take too long. Opening balances are
 * none.
 */
export function* recordsByDay(database: Database, book: BookOf): Iterable<TransactionRow> {
  const journal = openJournal(database, book)
  const days = database.all<{ trans_date: string }>(
    `SELECT DISTINCT trans_date FROM live
     WHERE book_id = ? AND entity_type = 'transaction' ORDER BY trans_date`,
    book.id,
  )
  for (const { trans_date } of days) {
    yield* journal.listDays(trans_date, trans_date).filter(({ is_initial }) => !is_initial)
  }
}

/** The records that a book holds now, read piece by piece, whatever happens to them while one goes through them. */
export function* recordsOf(database: Database, book: BookOf): Iterable<{ id: string }> {
  const seq = openJournal(database, book).latestSeq()
  let after = 0
  for (;;) {
    const records = database.all<{ id: string; seq: number }>(
      `SELECT entity_id AS id, seq FROM changes
       WHERE book_id = @book AND entity_type = 'transaction' AND action <> 'DELETE' AND seq > @after AND seq <= @seq
         AND (replaced_by IS NULL OR replaced_by > @seq)
       ORDER BY seq LIMIT 100`,
      { book: book.id, after, seq },
    )
    if (!records.length) return
    yield* records
    after = records.at(-1)!.seq
  }
}
