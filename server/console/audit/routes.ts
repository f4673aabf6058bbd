/*
 * Registers the operator's list of records. readAudit is a generator that pauses at each record it
 * reads; inTurns drives it, and the route awaits the finished page.
 */
import { AuditQuestion } from '@/protocol/console/audit'
import type { Household } from '../../household'
import { inTurns } from '../../requests/in-turns'
import { serve, type App } from '../../requests/serve'
import { readAudit } from './read-audit'

export function auditRoutes(app: App, { database }: Household) {
  serve(
    app,
    'GET /api/admin/transactions',
    { needs: 'operator', asks: AuditQuestion },
    async ({ query, isUnlocked }) => ({ data: await inTurns(readAudit(database, query, isUnlocked)) }),
  )
}
