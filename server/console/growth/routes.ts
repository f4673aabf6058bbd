/*
 * Opens the two growth lists to operators. Both answer while the console is locked too:
 * `isUnlocked` is handed on, and the lists use it to mask phone numbers and to limit what a search
 * may find.
 */
import { DownloadsQuestion, InvitationsQuestion } from '@/protocol/console/growth'
import type { Household } from '../../household'
import { serve, type App } from '../../requests/serve'
import { listDownloads } from './downloads'
import { listInvitations } from './invitations'

export function growthRoutes(app: App, { database }: Household) {
  serve(
    app,
    'GET /api/admin/invite-records',
    { needs: 'operator', asks: InvitationsQuestion },
    ({ query, isUnlocked }) => listInvitations(database, query, isUnlocked),
  )

  serve(
    app,
    'GET /api/admin/download-logs',
    { needs: 'operator', asks: DownloadsQuestion },
    ({ query, isUnlocked }) => listDownloads(database, query, isUnlocked),
  )
}
