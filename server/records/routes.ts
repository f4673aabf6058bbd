import type { FastifyInstance } from 'fastify'
import { groupEntriesByDay } from '@/ledger/day-groups'
import type { LocalSearchFilters } from '@/ledger/search/search-query'
import { openJournal } from '../books/journal'
import type { Database } from '../database/database'
import { textField } from '../requests/fields'
import { Refusal } from '../requests/refusal'
import { openRecordSearch } from './search'

export function recordRoutes(app: FastifyInstance, database: Database) {
  const searchRecords = openRecordSearch(database)

  app.get('/api/transactions/month', ({ book, query }) => {
    const month = textField(query, 'year_month')
    if (!/^\d{4}-\d{2}$/.test(month)) throw new Refusal(422, '月份无效')
    const rows = openJournal(database, book.id).listDays(month, `${month}~`)
    return { year_month: month, days: groupEntriesByDay(rows) }
  })

  app.get<{ Querystring: LocalSearchFilters }>('/api/transactions/search', ({ book, query }) => ({
    data: searchRecords(book, query),
  }))
}
