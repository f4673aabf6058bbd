import type { FastifyRequest } from 'fastify'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import type { App } from '../requests/serve'
import { findLogin } from './logins'
import { NORMAL, type User } from './users'

declare module 'fastify' {
  interface FastifyRequest {
    /** Who asks. Only behind `requireLogin`. */
    user: User
    /** The id of the login with which they ask. */
    login: string
  }
}

/** Who asks, as far as they are signed in. */
export function findAsker(database: Database, { headers, ip }: Pick<FastifyRequest, 'headers' | 'ip'>) {
  const token = /^Bearer (\S+)$/.exec(headers.authorization ?? '')?.[1]
  return token ? findLogin(database, token, ip) : undefined
}

export function requireAsker(database: Database, request: Pick<FastifyRequest, 'headers' | 'ip'>) {
  const user = findAsker(database, request)
  if (!user) refuse()
  return user
}

function refuse(): never {
  throw new Refusal(401, '登录已失效，请重新登录')
}

/**
 * Lets only signed-in people through to the routes of `scope`. Nothing else answers 401: the page takes it for the end
 * of the login.
 */
export function requireLogin(scope: App, database: Database) {
  scope.decorateRequest('user')
  scope.decorateRequest('login')
  scope.addHook('onRequest', async (request) => {
    const user = requireAsker(database, request)
    request.user = user
    request.login = user.login_id
  })
  // What they send may take minutes to arrive. By then they may be banned, or have got a new password.
  scope.addHook('preHandler', async ({ user }) => {
    const query = `SELECT 1 FROM users WHERE id = ? AND password = ? AND status = ${NORMAL}`
    if (!database.get(query, user.id, user.password)) refuse()
  })
}
