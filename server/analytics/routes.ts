import type { FastifyInstance } from 'fastify'
import { formatLocalDate } from '@/ledger/calendar'
import { openJournal } from '../books/journal'
import type { Database } from '../database/database'
import { textField } from '../requests/fields'
import { obey, Refusal } from '../requests/refusal'
import { periodAround, periodBetween } from './period'
import { buildReport } from './report'

export function analyticsRoutes(app: FastifyInstance, database: Database) {
  app.get('/api/analytics', ({ book, query }) => {
    const type = textField(query, 'type') || 'EXPENSE'
    if (type !== 'EXPENSE' && type !== 'INCOME') throw new Refusal(422, '收支类型无效')
    const today = formatLocalDate()
    const kind = textField(query, 'period') || 'month'
    const period = obey(() =>
      kind === 'custom'
        ? periodBetween(
            textField(query, 'start_date') || firstDay(book.id),
            textField(query, 'end_date') || today,
          )
        : periodAround(kind, textField(query, 'target_date') || today),
    )
    const journal = openJournal(database, book.id)
    const records = journal
      .listDays(period.first, period.last)
      .filter((record) => record.type === type && !record.is_initial)
    return buildReport(records, journal.listLive('category'), period, today, book.currency)
  })

  /** The day of the oldest record, for a range that is open at its beginning. */
  function firstDay(bookId: string): string {
    const { first } = database.get<{ first: string | null }>(
      `SELECT min(trans_date) AS first FROM live WHERE book_id = ? AND entity_type = 'transaction'`,
      bookId,
    )!
    return first ?? formatLocalDate()
  }
}
