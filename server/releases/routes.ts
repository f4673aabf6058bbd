import { DownloadReport, HistoryQuestion, VersionQuestion } from '@/protocol/releases'
import { version } from '../../package.json'
import type { Database } from '../database/database'
import { findAsker } from '../people/require-login'
import { asks, takes, type App } from '../requests/routes'
import { noteDownload } from './downloads'
import { checkVersion, listReleases } from './releases'

/** For everybody: who cannot sign in may need another release. */
export function releaseRoutes(app: App, database: Database) {
  // A device asks the first whether the server is there, and shows the second to whoever types its address.
  for (const path of ['/api/health', '/api/system/health']) {
    app.get(path, () => ({ status: 'ok', service: '禾禾记账', version: `v${version}` }))
  }

  app.get('/api/system/version/check', asks(VersionQuestion), ({ query }) => checkVersion(database, query))

  app.get('/api/system/version/history', asks(HistoryQuestion), ({ query }) =>
    listReleases(database, query.platform),
  )

  app.post('/api/system/version/download-track', takes(DownloadReport), (request) => {
    const userId = findAsker(database, request)?.id
    noteDownload(database, request.body, { userId, address: request.ip })
    return { status: 'ok' }
  })
}
