import { openJournal } from '../journal/journal'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'

/** What became of an account's counted balances. Removing an entry leaves the balance alone. */
export function adjustmentLogRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/accounts/:account/adjustment-logs', { needs: 'view' }, ({ book, params }) => ({
    items: openJournal(database, book)
      .listLive('account_adjust')
      .filter(({ account_id }) => account_id === params.account)
      .reverse(),
  }))

  serve(
    app,
    'DELETE /api/accounts/:account/adjustment-logs/:log',
    { needs: 'delete' },
    ({ book, params }) => {
      const journal = openJournal(database, book)
      const log = journal.findLive('account_adjust', params.log)
      if (log?.account_id === params.account) journal.write('account_adjust', 'DELETE', log)
      return { status: 'ok' }
    },
  )
}
