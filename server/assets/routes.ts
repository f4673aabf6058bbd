import { formatLocalDate } from '@/ledger/calendar'
import type { AssetChart } from '@/ledger/assets/asset-chart'
import { summarizeAssets, type AssetSummary } from '@/ledger/assets/asset-summary'
import { listAccounts } from '../accounting/accounts'
import { COUNTABLE, sumInTurns } from '../accounting/record-sums'
import type { Database } from '../database/database'
import type { App } from '../requests/routes'
import { buildAssetChart } from './asset-chart'

export function assetRoutes(app: App, database: Database) {
  app.get('/api/assets/summary', ({ book }): AssetSummary =>
    summarizeAssets(listAccounts(database, book), book.currency),
  )

  app.get('/api/assets/chart', async ({ book }): Promise<AssetChart> => {
    const records = await sumInTurns(database, { book: book.id, by: ['month', ...COUNTABLE] })
    const accounts = listAccounts(database, book, records)
    return buildAssetChart(accounts, records, formatLocalDate(), book.currency)
  })
}
