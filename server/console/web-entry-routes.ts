import type { Household } from '../household'
import { readWebEntry, renewWebEntry } from '../people/web-entry'
import { serve, type App } from '../requests/serve'

export function webEntryRoutes(app: App, { database, log }: Household) {
  serve(app, 'GET /api/admin/system/web-entry', { needs: 'operator' }, () => {
    const id = readWebEntry(database)
    return { path: id ? pathOf(id) : '' }
  })

  serve(app, 'POST /api/admin/system/web-entry', { needs: 'operator' }, (request) =>
    database.transaction(() => {
      const id = renewWebEntry(database)
      log(request, '更换了 Web 账本入口')
      return { path: pathOf(id) }
    }),
  )
}

const pathOf = (id: string) => `/ledger/${id}/`
