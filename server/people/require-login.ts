import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import type { App } from '../requests/routes'
import { findUserByToken } from './logins'
import type { User } from './users'

declare module 'fastify' {
  interface FastifyRequest {
    /** Who asks. Only behind `requireLogin`. */
    user: User
  }
}

/**
 * Lets only signed-in people through to the routes of `scope`. Nothing else answers 401: the page takes it for the end
 * of the login.
 */
export function requireLogin(scope: App, database: Database) {
  scope.decorateRequest('user')
  scope.addHook('onRequest', async (request) => {
    const token = /^Bearer (\S+)$/.exec(request.headers.authorization ?? '')?.[1]
    const user = token && findUserByToken(database, token)
    if (!user) throw new Refusal(401, '登录已失效，请重新登录')
    request.user = user
  })
}
