import { groupEntriesByDay } from '@/ledger/day-groups'
import { MonthQuestion, SearchQuestion, type MonthAnswer } from '@/protocol/records'
import { openJournal } from '../books/journal'
import type { Database } from '../database/database'
import { asks, type App } from '../requests/routes'
import { openRecordSearch } from './search'

export function recordRoutes(app: App, database: Database) {
  const searchRecords = openRecordSearch(database)

  app.get('/api/transactions/month', asks(MonthQuestion), ({ book, query: { year_month } }): MonthAnswer => {
    const rows = openJournal(database, book.id).listDays(year_month, `${year_month}~`)
    return { year_month, days: groupEntriesByDay(rows) }
  })

  app.get('/api/transactions/search', asks(SearchQuestion), ({ book, query }) => ({
    data: searchRecords(book, query),
  }))
}
