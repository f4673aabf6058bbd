/*
 * Answers two questions about the assets of a book: the summary as of now and the chart over the
 * year. Both start from the listed accounts, and the chart adds sums by month.
 */
import { formatLocalDate } from '@/ledger/calendar'
import { summarizeAssets } from '@/ledger/assets/asset-summary'
import { listAccounts } from '../accounting/accounts'
import { COUNTABLE, sumInTurns } from '../accounting/record-sums'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { buildAssetChart } from './asset-chart'

export function assetRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/assets/summary', { needs: 'view' }, ({ book }) =>
    summarizeAssets(listAccounts(database, book), book.currency),
  )

  serve(app, 'GET /api/assets/chart', { needs: 'view' }, async ({ book }) => {
    // No days are given, as balances rest on all records. Beyond the month, records are kept apart
    // only by what decides how they count.
    const records = await sumInTurns(database, { book: book.id, by: ['month', ...COUNTABLE] })
    // The same sums go to the accounts and to the chart, so the records are read once for both.
    const accounts = listAccounts(database, book, records)
    return buildAssetChart(accounts, records, formatLocalDate(), book.currency)
  })
}
