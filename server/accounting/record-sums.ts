import type { Database } from '../database/database'
import type { Countable } from './rules'

export type RecordSum = Countable & { count: number }

/** The live records of a book, those that count alike added up. */
export function sumRecords(database: Database, bookId: string): RecordSum[] {
  return database
    .all<Omit<RecordSum, 'amount_minor'> & { total: string }>(
      `SELECT account_id, type, business_kind, is_initial, count(*) AS count, CAST(sum(amount_minor) AS TEXT) AS total
       FROM live WHERE book_id = ? AND entity_type = 'transaction'
       GROUP BY account_id, type, business_kind, is_initial`,
      bookId,
    )
    .map(({ total, ...record }) => ({ ...record, amount_minor: BigInt(total) }))
}
