import { groupEntriesByDay } from '@/ledger/day-groups'
import { PasswordQuestion } from '@/protocol/people'
import { MonthQuestion, SearchQuestion, type MonthAnswer } from '@/protocol/records'
import { withCreators } from '../books/creators'
import { openJournal } from '../books/journal'
import { assertMay } from '../books/rights'
import type { Database } from '../database/database'
import type { PasswordTrials } from '../people/password-trials'
import { confirmPassword } from '../people/profile'
import { asks, takes, type App } from '../requests/routes'
import { clearRecords } from './clear-records'
import { openRecordSearch } from './search'

export function recordRoutes(app: App, database: Database, trials: PasswordTrials) {
  const searchRecords = openRecordSearch(database)

  app.get('/api/transactions/month', asks(MonthQuestion), ({ book, query: { year_month } }): MonthAnswer => {
    const rows = openJournal(database, book).listDays(year_month, `${year_month}~`)
    return { year_month, days: groupEntriesByDay(withCreators(database, book, rows)) }
  })

  app.get('/api/transactions/search', asks(SearchQuestion), ({ book, query }) => ({
    data: searchRecords(book, query),
  }))

  app.post(
    '/api/transactions/action/clear-all',
    takes(PasswordQuestion),
    async ({ book, body, user, login }) => {
      assertMay(book, 'clear')
      await confirmPassword(trials, { login, user }, body.password)
      await clearRecords(database, openJournal(database, book))
      return { message: `「${book.name}」的记账流水已清空` }
    },
  )
}
