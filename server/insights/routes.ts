import { formatLocalDate } from '@/ledger/calendar'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { readInsights } from './insights'

export function insightRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/v1/insights', { needs: 'view' }, ({ book }) =>
    readInsights(database, book, formatLocalDate()),
  )
}
