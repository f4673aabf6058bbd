import type { SlicedWork } from '@/base/slices'
import { monthOf } from '@/ledger/dates'
import type { Database } from '../database/database'
import { latestSeq } from './sequence'

export interface Days {
  first: string
  last: string
}

/** The months of a period in which the book has records, each from the first day that has some. */
export function* monthsOf(database: Database, bookId: string, { first, last }: Days): Generator<Days> {
  const query = `SELECT min(trans_date) AS day FROM live
    WHERE book_id = ? AND entity_type = 'transaction' AND trans_date BETWEEN ? AND ?`
  const nextDay = (from: string) => database.get<{ day: string | null }>(query, bookId, from, last)!.day
  for (let day = nextDay(first); day; day = nextDay(`${monthOf(day)}~`)) {
    const end = `${monthOf(day)}-31`
    yield { first: day, last: last < end ? last : end }
  }
}

/**
 * Reads a long time month by month, so that others are heard in between. What has changed meanwhile is read again: a record
 * that moved to another month would be found twice, or not at all.
 */
export function* readMonths<Part>(
  database: Database,
  bookId: string,
  days: Days,
  read: (days: Days) => Part,
): SlicedWork<Part[]> {
  const parts = new Map<string, { state: string; part: Part }>()
  for (;;) {
    const seq = latestSeq(database, bookId)
    const months = [...monthsOf(database, bookId, days)]
    for (const month of months) {
      const name = monthOf(month.first)
      if (parts.get(name)?.state === stateOf(database, bookId, month)) continue
      yield
      parts.set(name, { state: stateOf(database, bookId, month), part: read(month) })
    }
    if (seq === latestSeq(database, bookId)) return months.map(({ first }) => parts.get(monthOf(first))!.part)
  }
}

/** Another one after each change of the records of these days. */
function stateOf(database: Database, bookId: string, { first, last }: Days): string {
  const query = `SELECT count(*) || ' ' || coalesce(max(rowid), '') AS state FROM changes
    WHERE book_id = ? AND entity_type = 'transaction' AND replaced_by IS NULL AND action <> 'DELETE'
      AND trans_date BETWEEN ? AND ?`
  return database.get<{ state: string }>(query, bookId, first, last)!.state
}
