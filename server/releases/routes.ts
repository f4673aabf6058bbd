import { DownloadReport, HistoryQuestion, VersionQuestion } from '@/protocol/releases'
import { version } from '../../package.json'
import type { Household } from '../household'
import { findAsker } from '../people/require-login'
import { networkOf } from '../requests/networks'
import { serve, type App } from '../requests/serve'
import { noteDownload } from './downloads'
import { checkVersion, listReleases } from './releases'

/** For everybody: who cannot sign in may need another release. */
export function releaseRoutes(app: App, { database, pasts }: Household) {
  // A device asks the first whether the server is there, and shows the second to whoever types its address.
  for (const name of ['GET /api/health', 'GET /api/system/health'] as const) {
    serve(app, name, {}, () => ({
      status: 'ok',
      service: '禾禾记账',
      version: `v${version}`,
      past: pasts.present(),
    }))
  }

  serve(app, 'GET /api/system/version/check', { asks: VersionQuestion }, ({ query }) =>
    checkVersion(database, query),
  )

  serve(app, 'GET /api/system/version/history', { asks: HistoryQuestion }, ({ query }) =>
    listReleases(database, query.platform),
  )

  serve(app, 'POST /api/system/version/download-track', { takes: DownloadReport }, (request) => {
    const userId = findAsker(database, request)?.id
    noteDownload(database, request.body, { userId, network: networkOf(request.ip) })
    return { status: 'ok' }
  })
}
