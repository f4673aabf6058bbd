import type { Database } from '../database/database'
import { EXACT_SUM, readExactSum } from './exact-sum'
import type { Countable } from './rules'

export interface RecordSum extends Countable {
  count: number
}

export interface MonthSum extends RecordSum {
  month: string
}

/** All records have a day. To ask for it leads the database to the live ones, past all that ever happened in the book. */
export const HAS_DAY = `trans_date >= ''`

/** The live records of a book, those that count alike added up. */
export const sumRecords = (database: Database, bookId: string) => readSums<RecordSum>(database, bookId, '')

/** The same for each month by itself. */
export const sumMonths = (database: Database, bookId: string) =>
  readSums<MonthSum>(database, bookId, 'substr(trans_date, 1, 7) AS month,')

function readSums<Sum extends RecordSum>(database: Database, bookId: string, month: string): Sum[] {
  return database
    .all<Omit<Sum, 'amount_minor'> & { total: string }>(
      `SELECT ${month} account_id, type, business_kind, is_initial,
         count(*) AS count, ${EXACT_SUM} AS total
       FROM live WHERE book_id = ? AND entity_type = 'transaction' ${month && `AND ${HAS_DAY}`}
       GROUP BY ${month ? 'month, ' : ''} account_id, type, business_kind, is_initial`,
      bookId,
    )
    .map(({ total, ...record }) => ({ ...record, amount_minor: readExactSum(total) }) as unknown as Sum)
}
