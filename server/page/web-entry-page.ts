import type { Household } from '../household'
import { isWebEntry } from '../people/web-entry'
import type { App } from '../requests/serve'

/** The ledger for borrowed browsers. Who has an address of old reads that there is a new one. */
export function webEntryPage(app: App, { database }: Household) {
  for (const url of ['/ledger/:id', '/ledger/:id/']) {
    app.route<{ Params: { id: string } }>({
      method: 'GET',
      url,
      handler({ params }, reply) {
        reply.header('cache-control', 'no-store')
        if (isWebEntry(database, params.id)) return reply.sendFile('index.html')
        return reply.code(404).sendFile('web-entry-ended.html')
      },
    })
  }
}
