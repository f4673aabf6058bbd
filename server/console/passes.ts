import { randomBytes } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../database/database'
import { digestOf } from '../requests/digest'

const COOKIE = 'hehe_console'
const GOOD_FOR = 12 * 3600

/** Makes a new link to the console for an operator and gives its token. The former one is dead, with all its passes. */
export function renewLink(database: Database, userId: string): string {
  const token = randomBytes(24).toString('base64url')
  database.transaction(() => {
    database.run('DELETE FROM operator_links WHERE user_id = ?', userId)
    database.run('INSERT INTO operator_links (user_id, token_digest) VALUES (?, ?)', userId, digestOf(token))
  })
  return token
}

/** The cookie with which a browser passes the entrance from now on; nothing for a wrong token. */
export function givePass(database: Database, token: string): string | undefined {
  const link = digestOf(token)
  if (!database.get('SELECT 1 FROM operator_links WHERE token_digest = ?', link)) return undefined
  const pass = randomBytes(32).toString('base64url')
  database.run('DELETE FROM console_passes WHERE ends_at <= ?', Date.now())
  database.run(
    'INSERT INTO console_passes (digest, link, ends_at) VALUES (?, ?, ?)',
    digestOf(pass),
    link,
    Date.now() + GOOD_FOR * 1000,
  )
  return `${COOKIE}=${pass}; Max-Age=${GOOD_FOR}; Path=/; HttpOnly; SameSite=Strict`
}

export function hasPass(database: Database, request: Pick<FastifyRequest, 'headers'>): boolean {
  const query = 'SELECT 1 FROM console_passes WHERE digest = ? AND ends_at > ?'
  return Boolean(database.get(query, passOf(request), Date.now()))
}

export function endPass(database: Database, request: Pick<FastifyRequest, 'headers'>) {
  database.run('DELETE FROM console_passes WHERE digest = ?', passOf(request))
}

const passOf = ({ headers }: Pick<FastifyRequest, 'headers'>) =>
  digestOf(new RegExp(`(?:^|; )${COOKIE}=([^;]+)`).exec(headers.cookie ?? '')?.[1] ?? '')
