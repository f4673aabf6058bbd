import { NewAccessToken } from '@/protocol/programs'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { describeToken, issueToken, revokeToken } from './access-tokens'

export function accessTokenRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/v1/pat/token', {}, ({ user }) => describeToken(database, user.id))

  serve(app, 'POST /api/v1/pat/generate', { takes: NewAccessToken }, ({ user, body }) => ({
    token: issueToken(database, user.id, body.name),
  }))

  serve(app, 'POST /api/v1/pat/revoke', {}, ({ user }) => {
    revokeToken(database, user.id)
    return { status: 'ok' }
  })
}
