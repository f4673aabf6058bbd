/*
 * Serves the analytics report of a book. The query is turned into a period first, either around a
 * target date or between two custom dates, and `readReport` does the rest. Without any parameters
 * the answer is the expenses of the current month.
 */
import { formatLocalDate } from '@/ledger/calendar'
import { AnalyticsQuestion } from '@/protocol/analytics'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { periodAround, periodBetween } from './period'
import { readReport } from './report'

export function analyticsRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/analytics', { needs: 'view', asks: AnalyticsQuestion }, ({ book, query }) => {
    const today = formatLocalDate()
    const { type = 'EXPENSE', period: kind = 'month', target_date = today, start_date, end_date } = query
    const period =
      kind === 'custom' ? openPeriod(book.id, start_date, end_date) : periodAround(kind, target_date)
    return readReport(database, book, type, period, today)
  })

  /** Where a day is missing, the range reaches as far as the records do, and to the present. */
  function openPeriod(bookId: string, start?: string, end?: string) {
    const reach = (side: 'min' | 'max') => {
      const query = `SELECT ${side}(trans_date) AS day FROM live WHERE book_id = ? AND entity_type = 'transaction'`
      const { day } = database.get<{ day: string | null }>(query, bookId)!
      // An empty book gives null for the day, which is filtered out, but today is always in the
      // list. The given date takes part too, so the completed end can never lie on the wrong side
      // of it.
      return [day, start, end, formatLocalDate()].filter((known) => typeof known === 'string').sort()
    }
    return periodBetween(start ?? reach('min')[0]!, end ?? reach('max').at(-1)!)
  }
}
