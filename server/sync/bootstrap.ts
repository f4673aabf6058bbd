import type { BootstrapPage } from '@/protocol/downloads'
import type { Membership } from '../requests/membership'
import { readCreators } from '../books/creators'
import type { Database } from '../database/database'
import { readSnapshotPage } from './snapshot-pages'

/** A page of all records of a book. */
export function readBootstrapPage(
  database: Database,
  book: Membership,
  cursor: string | undefined,
  limit: number,
): BootstrapPage {
  const { snapshot_id, seq, rows, next_cursor } = readSnapshotPage(database, book, cursor, limit)
  const creatorOf = readCreators(database, book.id)
  return {
    book_id: book.id,
    snapshot_id,
    anchor_seq: seq,
    observed_seq: seq,
    rows: rows.map((row) => Object.assign(row, creatorOf(row.creator_id))),
    has_more: next_cursor !== null,
    next_cursor,
  }
}
