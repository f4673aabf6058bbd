import type { FastifyInstance } from 'fastify'
import { openJournal } from '../books/journal'
import { assertMayEdit } from '../books/rights'
import type { Database } from '../database/database'

interface Route {
  Params: { account: string; log: string }
}

/** What became of an account's counted balances. Removing an entry leaves the balance alone. */
export function adjustmentLogRoutes(app: FastifyInstance, database: Database) {
  app.get<Route>('/api/accounts/:account/adjustment-logs', ({ book, params }) => ({
    items: openJournal(database, book.id)
      .listLive('account_adjust')
      .filter(({ account_id }) => account_id === params.account)
      .reverse(),
  }))

  app.delete<Route>('/api/accounts/:account/adjustment-logs/:log', ({ book, params }) => {
    assertMayEdit(book)
    const journal = openJournal(database, book.id)
    const log = journal.findLive('account_adjust', params.log)
    if (log?.account_id === params.account) journal.write('account_adjust', 'DELETE', log)
    return { status: 'ok' }
  })
}
