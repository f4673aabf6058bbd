import { NewAccessToken } from '@/protocol/programs'
import type { Household } from '../household'
import { isByWebEntry } from '../people/logins'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { describeToken, issueToken, revokeToken } from './access-tokens'

export function accessTokenRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/v1/pat/token', {}, ({ user }) => describeToken(database, user.id))

  serve(app, 'POST /api/v1/pat/generate', { takes: NewAccessToken }, ({ user, login, body }) => {
    // A token outlives the address, and a new password too.
    if (isByWebEntry(database, login))
      throw new Refusal(403, '请在自己的设备上生成访问令牌，不要在借用的浏览器里')
    return { token: issueToken(database, user.id, body.name) }
  })

  serve(app, 'POST /api/v1/pat/revoke', {}, ({ user }) => {
    revokeToken(database, user.id)
    return { status: 'ok' }
  })
}
