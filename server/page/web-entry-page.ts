import type { Household } from '../household'
import { isWebEntry } from '../people/web-entry'
import type { App } from '../requests/serve'

/** The ledger for borrowed browsers. Who has an address of old finds nothing there. */
export function webEntryPage(app: App, { database }: Household) {
  for (const url of ['/ledger/:id', '/ledger/:id/']) {
    app.route<{ Params: { id: string } }>({
      method: 'GET',
      url,
      handler({ params }, reply) {
        if (!isWebEntry(database, params.id)) return reply.callNotFound()
        return reply.header('cache-control', 'no-store').sendFile('index.html')
      },
    })
  }
}
