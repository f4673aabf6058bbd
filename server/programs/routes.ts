import { NewAccessToken, type PatStatus } from '@/protocol/programs'
import type { Database } from '../database/database'
import { takes, type App } from '../requests/routes'
import { describeToken, issueToken, revokeToken } from './access-tokens'

export function accessTokenRoutes(app: App, database: Database) {
  app.get('/api/v1/pat/token', ({ user }): PatStatus => describeToken(database, user.id))

  app.post('/api/v1/pat/generate', takes(NewAccessToken), ({ user, body }) => ({
    token: issueToken(database, user.id, body.name),
  }))

  app.post('/api/v1/pat/revoke', ({ user }) => {
    revokeToken(database, user.id)
    return { status: 'ok' }
  })
}
