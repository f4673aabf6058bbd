import type { TransactionRow } from '@/ledger/types'
import type { Database } from '../database/database'

/** A record, by its place in the order. */
export interface Place {
  trans_date: string
  id: string
}

interface Question {
  /** Its id; without one, all books. */
  book?: string
  /** Empty for as far back as there are records. */
  first: string
  after: Place
}

/** Read at once: more of them would keep others waiting. */
const PORTION = 200

/** Live records from the newest day on, read while one goes through them. Within a day their ids give the order. */
export function* recordsAfter(
  database: Database,
  { book, first, after }: Question,
): Iterable<TransactionRow> {
  const query = `SELECT payload FROM changes INDEXED BY ${book ? 'sums_of_days' : 'records_by_day'}
    WHERE entity_type = 'transaction' AND replaced_by IS NULL AND action <> 'DELETE'
      ${book ? 'AND book_id = @book' : ''}
      AND trans_date >= @first AND (trans_date, entity_id) < (@trans_date, @id)
    ORDER BY trans_date DESC, entity_id DESC LIMIT ${PORTION}`
  let { trans_date, id } = after
  for (;;) {
    const portion = database
      .all<{ payload: string }>(query, { first, trans_date, id, ...(book && { book }) })
      .map(({ payload }): TransactionRow => JSON.parse(payload))
    yield* portion
    if (portion.length < PORTION) return
    ;({ trans_date, id } = portion.at(-1)!)
  }
}
