import { formatLocalDate } from '@/ledger/calendar'
import type { AssetChart } from '@/ledger/assets/asset-chart'
import { summarizeAssets, type AssetSummary } from '@/ledger/assets/asset-summary'
import { listAccounts } from '../accounting/accounts'
import { sumMonths } from '../accounting/record-sums'
import type { Database } from '../database/database'
import type { App } from '../requests/routes'
import { buildAssetChart } from './asset-chart'

export function assetRoutes(app: App, database: Database) {
  app.get('/api/assets/summary', ({ book }): AssetSummary =>
    summarizeAssets(listAccounts(database, book), book.currency),
  )

  app.get('/api/assets/chart', ({ book }): AssetChart => {
    const accounts = listAccounts(database, book)
    return buildAssetChart(accounts, sumMonths(database, book.id), formatLocalDate(), book.currency)
  })
}
