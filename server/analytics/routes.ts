import { formatLocalDate } from '@/ledger/calendar'
import { AnalyticsQuestion } from '@/protocol/analytics'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { periodAround, periodBetween } from './period'
import { readReport } from './report'

export function analyticsRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/analytics', { needs: 'view', asks: AnalyticsQuestion }, ({ book, query }) => {
    const today = formatLocalDate()
    const { type = 'EXPENSE', period: kind = 'month', target_date = today } = query
    const { start_date, end_date = today } = query
    const period =
      kind === 'custom'
        ? periodBetween(start_date ?? firstDay(book.id), end_date)
        : periodAround(kind, target_date)
    return readReport(database, book, type, period, today)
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
