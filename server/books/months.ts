import { monthAfter, monthOf } from '@/ledger/dates'
import type { Database } from '../database/database'

interface Days {
  first: string
  last: string
}

/** The months of a period in which the book has records at all. */
export function* monthsOf(database: Database, bookId: string, { first, last }: Days): Generator<Days> {
  if (monthOf(first) === monthOf(last)) {
    yield { first, last }
    return
  }
  const range = database.get<{ oldest: string | null; newest: string | null }>(
    `SELECT min(trans_date) AS oldest, max(trans_date) AS newest FROM live
     WHERE book_id = ? AND entity_type = 'transaction' AND trans_date BETWEEN ? AND ?`,
    bookId,
    first,
    last,
  )!
  if (!range.oldest) return
  for (let month = monthOf(range.oldest); month <= range.newest!; month = monthAfter(month, 1)) {
    yield { first: first > month ? first : month, last: last < `${month}-31` ? last : `${month}-31` }
  }
}
