import { Type } from 'typebox'
import type { AdjustmentLogs } from '@/protocol/adjustment-logs'
import { openJournal } from '../books/journal'
import { assertMayEdit } from '../books/rights'
import type { Database } from '../database/database'
import type { App } from '../requests/app'

const OfAccount = Type.Object({ account: Type.String() })
const OneLog = Type.Object({ account: Type.String(), log: Type.String() })

/** What became of an account's counted balances. Removing an entry leaves the balance alone. */
export function adjustmentLogRoutes(app: App, database: Database) {
  app.get(
    '/api/accounts/:account/adjustment-logs',
    { schema: { params: OfAccount } },
    ({ book, params }): AdjustmentLogs => ({
      items: openJournal(database, book.id)
        .listLive('account_adjust')
        .filter(({ account_id }) => account_id === params.account)
        .reverse(),
    }),
  )

  app.delete(
    '/api/accounts/:account/adjustment-logs/:log',
    { schema: { params: OneLog } },
    ({ book, params }) => {
      assertMayEdit(book)
      const journal = openJournal(database, book.id)
      const log = journal.findLive('account_adjust', params.log)
      if (log?.account_id === params.account) journal.write('account_adjust', 'DELETE', log)
      return { status: 'ok' }
    },
  )
}
