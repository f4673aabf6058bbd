/*
 * Registers two reading routes for operators: usage summed by provider and status, and the
 * searchable list of calls. The list passes on whether the request is unlocked, which decides how
 * usernames are shown.
 */
import { AIAuditQuestion } from '@/protocol/console/ai'
import type { Household } from '../../household'
import { serve, type App } from '../../requests/serve'
import { findCalls, sumUsage } from './find-calls'

/** Who asked which model for what, without a word of it. */
export function logRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/v1/admin/ai/usage', { needs: 'operator' }, () => ({ items: sumUsage(database) }))

  serve(
    app,
    'GET /api/v1/admin/ai/logs',
    { needs: 'operator', asks: AIAuditQuestion },
    ({ query, isUnlocked }) => findCalls(database, query, isUnlocked),
  )
}
