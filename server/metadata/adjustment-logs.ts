import type { AdjustmentLogs } from '@/protocol/adjustment-logs'
import { openJournal } from '../books/journal'
import type { Database } from '../database/database'
import { names, needs, type App } from '../requests/routes'

/** What became of an account's counted balances. Removing an entry leaves the balance alone. */
export function adjustmentLogRoutes(app: App, database: Database) {
  app.get('/api/accounts/:account/adjustment-logs', names('account'), ({ book, params }): AdjustmentLogs => ({
    items: openJournal(database, book)
      .listLive('account_adjust')
      .filter(({ account_id }) => account_id === params.account)
      .reverse(),
  }))

  app.delete(
    '/api/accounts/:account/adjustment-logs/:log',
    needs('delete', names('account', 'log')),
    ({ book, params }) => {
      const journal = openJournal(database, book)
      const log = journal.findLive('account_adjust', params.log)
      if (log?.account_id === params.account) journal.write('account_adjust', 'DELETE', log)
      return { status: 'ok' }
    },
  )
}
