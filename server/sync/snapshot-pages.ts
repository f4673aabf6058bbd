import { randomUUID } from 'node:crypto'
import type { TransactionRow } from '@/ledger/types'
import type { Membership } from '../books/books'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'

/** Where a download goes on. Nothing of it is kept here: the journal still knows how the book stood at `seq`. */
interface Position {
  snapshot_id: string
  seq: number
  total: number
  after: string
}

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
  const { after, ...snapshot } = cursor ? readCursor(cursor, book) : begin(database, book)
  const rows = database
    .all<{ payload: string }>(
      `SELECT payload FROM changes
       WHERE book_id = @book AND entity_type = 'transaction' AND entity_id > @after AND action <> 'DELETE'
         AND seq <= @seq AND (replaced_by IS NULL OR replaced_by > @seq)
       ORDER BY entity_id LIMIT @limit`,
      { book: book.id, after, seq: snapshot.seq, limit: limit + 1 },
    )
    .map(({ payload }): TransactionRow => JSON.parse(payload))

  const page = rows.slice(0, limit)
  const hasMore = rows.length > limit
  const next_cursor = hasMore ? writeCursor({ ...snapshot, after: page.at(-1)!.id }) : null
  return { ...snapshot, rows: page, next_cursor }
}

function begin(database: Database, book: Membership): Position {
  const { total } = database.get<{ total: number }>(
    `SELECT count(*) AS total FROM live WHERE book_id = ? AND entity_type = 'transaction'`,
    book.id,
  )!
  return { snapshot_id: randomUUID(), seq: book.seq, total, after: '' }
}

const writeCursor = (position: Position) => Buffer.from(JSON.stringify(position)).toString('base64url')

function readCursor(cursor: string, book: Membership): Position {
  try {
    const position: Position = JSON.parse(Buffer.from(cursor, 'base64url').toString())
    const { snapshot_id, after, seq, total } = position
    const isOurs =
      [snapshot_id, after].every((text) => typeof text === 'string') &&
      [seq, total].every(Number.isSafeInteger) &&
      seq <= book.seq
    if (isOurs) return position
  } catch {
    // Whatever it was, it did not come from here.
  }
  throw new Refusal(400, '下载位置无效，请重新下载')
}
