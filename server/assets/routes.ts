import { formatLocalDate } from '@/ledger/calendar'
import { summarizeAssets } from '@/ledger/assets/asset-summary'
import { listAccounts } from '../accounting/accounts'
import { sumMonths } from '../accounting/record-sums'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { buildAssetChart } from './asset-chart'

export function assetRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/assets/summary', { needs: 'view' }, ({ book }) =>
    summarizeAssets(listAccounts(database, book), book.currency),
  )

  serve(app, 'GET /api/assets/chart', { needs: 'view' }, ({ book }) => {
    const accounts = listAccounts(database, book)
    return buildAssetChart(accounts, sumMonths(database, book.id), formatLocalDate(), book.currency)
  })
}
