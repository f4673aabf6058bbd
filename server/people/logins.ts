import { digestOf } from '../requests/digest'
import { randomBytes, randomUUID } from 'node:crypto'
import { DAY_MS } from '@/ledger/dates'
import type { Database } from '../database/database'
import { networkOf } from '../requests/networks'
import type { User } from './users'

const DEAD_AFTER = 90 * DAY_MS

interface Ways {
  /** Without such a time it lives while it is used. */
  endsAt?: number
  /** It was made at the private address, and goes with it. */
  byWebEntry?: boolean
}

/** Opens a login and gives its token, of which only a digest is kept. */
export function openLogin(database: Database, userId: string, { endsAt, byWebEntry }: Ways = {}): string {
  const token = randomBytes(32).toString('base64url')
  const now = Date.now()
  database.run('DELETE FROM logins WHERE used_at < ? OR ends_at <= ?', now - DEAD_AFTER, now)
  database.run(
    'INSERT INTO logins (id, token_digest, user_id, used_at, ends_at, by_web_entry) VALUES (?, ?, ?, ?, ?, ?)',
    randomUUID(),
    digestOf(token),
    userId,
    now,
    endsAt ?? null,
    Number(byWebEntry ?? false),
  )
  return token
}

/** The person who is signed in with a token, and the id of their login. */
export function findLogin(
  database: Database,
  token: string,
  address: string,
): (User & { login_id: string }) | undefined {
  const digest = digestOf(token)
  const found = database.get<User & { login_id: string; used_at: number }>(
    `SELECT users.*, logins.id AS login_id, used_at FROM logins JOIN users ON users.id = user_id
    WHERE token_digest = ? AND used_at >= ? AND (ends_at IS NULL OR ends_at > ?) AND status = 1`,
    digest,
    Date.now() - DEAD_AFTER,
    Date.now(),
  )
  if (found && found.used_at < Date.now() - DAY_MS) {
    database.run('UPDATE logins SET used_at = ? WHERE token_digest = ?', Date.now(), digest)
    rememberHome(database, found.id, address)
  }
  return found
}

export const isByWebEntry = (database: Database, id: string) =>
  database.get('SELECT 1 FROM logins WHERE id = ? AND by_web_entry', id) !== undefined

/** On all devices. */
export function closeLogins(database: Database, userId: string) {
  database.run('DELETE FROM logins WHERE user_id = ?', userId)
}

export function closeLogin(database: Database, id: string) {
  database.run('DELETE FROM logins WHERE id = ?', id)
}

/** Remembers from where somebody uses their account, for as long as a login there would live. */
export function rememberHome(database: Database, userId: string, address: string) {
  database.run('DELETE FROM homes WHERE seen_at < ?', Date.now() - DEAD_AFTER)
  database.run(
    'INSERT INTO homes (digest, user_id, seen_at) VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET seen_at = excluded.seen_at',
    homeOf(userId, address),
    userId,
    Date.now(),
  )
}

/** The name of the home that somebody has at an address, if any. */
export function findHome(database: Database, userId: string, address: string): string | undefined {
  const query = 'SELECT digest FROM homes WHERE digest = ? AND seen_at >= ?'
  return database.get<{ digest: string }>(query, homeOf(userId, address), Date.now() - DEAD_AFTER)?.digest
}

const homeOf = (userId: string, address: string) => digestOf(`${userId} ${networkOf(address)}`)
