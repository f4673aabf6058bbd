import { formatLocalDate } from '@/ledger/calendar'
import type { SpendingInsights } from '@/protocol/insights'
import type { Database } from '../database/database'
import type { App } from '../requests/routes'
import { readInsights } from './insights'

export function insightRoutes(app: App, database: Database) {
  app.get('/api/v1/insights', ({ book }): SpendingInsights => readInsights(database, book, formatLocalDate()))
}
