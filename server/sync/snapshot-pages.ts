/*
 * Reads the transactions of a book page by page as they stood at one sequence number. The first
 * call fixes that number, an id for the download and the total; each cursor carries them on
 * together with the last id sent. Later changes of the book therefore do not shift the pages.
 */
import { randomUUID } from 'node:crypto'
import { Type, type Static } from 'typebox'
import type { TransactionRow } from '@/ledger/types'
import { sumRecords } from '../accounting/record-sums'
import type { Membership } from '../requests/membership'
import type { Database } from '../database/database'
import { describeCursor } from '../requests/cursors'
import { Refusal } from '../requests/refusal'
import { fillPage } from './pages'

/** Nothing of a download is kept here: the journal still knows how the book stood at `seq`. */
type Position = Static<typeof Position>
const Position = Type.Object({
  snapshot_id: Type.String(),
  seq: Type.Integer(),
  total: Type.Integer(),
  after: Type.String(),
})

const NO_POSITION = '下载位置无效，请重新下载'
const position = describeCursor(Position, NO_POSITION)

export interface SnapshotPage extends Omit<Position, 'after'> {
  rows: TransactionRow[]
  next_cursor: string | null
}

/** A page of the live records as they all were at one moment, in the order of their ids. */
export function readSnapshotPage(
  database: Database,
  book: Membership,
  cursor: string | undefined,
  limit: number,
): SnapshotPage {
  const { after, ...snapshot } = cursor ? position.read(cursor) : begin(database, book)
  // A sequence that the book has not reached has no state to show, so such a cursor is refused.
  if (snapshot.seq > book.seq) throw new Refusal(400, NO_POSITION)
  // A change counts when it was made by `seq` and not yet replaced then. For `seq` 10, a change of
  // 8 that 12 replaced is still read, while one that 9 replaced is not.
  const stored = database.each<{ payload: string; creator_id: string }>(
    `SELECT payload, creator_id FROM changes
     WHERE book_id = @book AND entity_type = 'transaction' AND entity_id > @after AND action <> 'DELETE'
       AND seq <= @seq AND (replaced_by IS NULL OR replaced_by > @seq)
     ORDER BY entity_id`,
    { book: book.id, after, seq: snapshot.seq },
  )
  const { page, next } = fillPage(stored, limit)
  const rows = page.map(({ payload, creator_id }): TransactionRow =>
    Object.assign(JSON.parse(payload), { creator_id }),
  )
  // The next page starts behind the last id of this one.
  const next_cursor = next ? position.write({ ...snapshot, after: rows.at(-1)!.id }) : null
  return { ...snapshot, rows, next_cursor }
}

function begin(database: Database, book: Membership): Position {
  // Without grouping there is one sum for the whole book, and a book without records may give
  // none, hence the 0.
  const [all] = sumRecords(database, { book: book.id, by: [] })
  return { snapshot_id: randomUUID(), seq: book.seq, total: all?.count ?? 0, after: '' }
}
