import type { SlicedWork } from '@/base/slices'
import type { Database } from '../database/database'

export interface Days {
  first: string
  last: string
}

interface Month extends Days {
  month: string
  /** Another one after each change of the month's records. */
  state: string
}

/** The months of a period in which the book has records, with the first and the last day of these. */
export const monthsOf = (database: Database, bookId: string, { first, last }: Days): Month[] =>
  database.all(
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
  const known = new Map<string, { state: string; part: Part }>()
  for (;;) {
    const months = monthsOf(database, bookId, days)
    const changed = months.filter(({ month, state }) => known.get(month)?.state !== state)
    if (!changed.length) return months.map(({ month }) => known.get(month)!.part)
    for (const { month, state, first, last } of changed) {
      known.set(month, { state, part: read({ first, last }) })
      yield
    }
  }
}
