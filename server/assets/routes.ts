import type { FastifyInstance } from 'fastify'
import { formatLocalDate } from '@/ledger/calendar'
import { summarizeAssets } from '@/ledger/assets/asset-summary'
import { listAccounts } from '../accounting/accounts'
import { sumMonths } from '../accounting/record-sums'
import type { Database } from '../database/database'
import { buildAssetChart } from './asset-chart'

export function assetRoutes(app: FastifyInstance, database: Database) {
  app.get('/api/assets/summary', ({ book }) => summarizeAssets(listAccounts(database, book), book.currency))

  app.get('/api/assets/chart', ({ book }) => {
    const accounts = listAccounts(database, book)
    return buildAssetChart(accounts, sumMonths(database, book.id), formatLocalDate(), book.currency)
  })
}
