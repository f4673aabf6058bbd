import type { SlicedWork } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import { readCreators } from '../books/creators'
import { openJournal, type BookOf } from '../journal/journal'
import { requireMembership } from '../books/require-book'
import { assertMay } from '../books/rights'
import type { Right } from '@/ledger/rights'
import type { Database } from '../database/database'
import { changeInPortions } from '../requests/in-turns'

const PIECE = 100

export const OF_DAYS = `FROM changes
  WHERE book_id = ? AND trans_date BETWEEN ? AND ? AND replaced_by IS NULL AND action <> 'DELETE'
    AND entity_type = 'transaction'`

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

/**
 * Records with whoever made each of them, in the order of their changes. `wanted` is the part of a query that finds these
 * changes. They are read in pieces, and all as they were at the beginning: what happens then makes new rows.
 */
export function* readInPieces(
  database: Database,
  { id: bookId }: BookOf,
  wanted: string,
  ...values: (string | number)[]
): SlicedWork<TransactionRow[]> {
  const places = database.all<{ rowid: number }>(`SELECT rowid ${wanted}`, bookId, ...values)
  const ids = places.map(({ rowid }) => rowid).sort((a, b) => a - b)
  const creatorOf = readCreators(database, bookId)
  const records: TransactionRow[] = []
  for (let at = 0; at < ids.length; at += PIECE) {
    yield
    const rows = database.all<{ payload: string; creator_id: string }>(
      `SELECT payload, creator_id FROM changes WHERE rowid IN (SELECT value FROM json_each(?)) ORDER BY rowid`,
      JSON.stringify(ids.slice(at, at + PIECE)),
    )
    for (const { payload, creator_id } of rows) {
      records.push(Object.assign(JSON.parse(payload), creatorOf(creator_id)))
    }
  }
  return records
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
