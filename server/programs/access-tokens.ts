import { randomBytes, randomUUID } from 'node:crypto'
import { ACCESS_TOKEN_PREFIX } from '@/ledger/access-tokens'
import { formatLocalDate } from '@/ledger/calendar'
import type { PatStatus } from '@/protocol/programs'
import type { Database } from '../database/database'
import { digestOf } from '../requests/digest'
import type { User } from '../people/users'
import { Refusal } from '../requests/refusal'

// With an access token another program records for a person, and can do nothing else. Only its digest is kept.

const DAILY_QUOTA = 200
const SHOWN = ACCESS_TOKEN_PREFIX.length + 6

/** Gives a new token. It is told this once, and the former one ends with it. */
export function issueToken(database: Database, userId: string, name: string): string {
  const token = ACCESS_TOKEN_PREFIX + randomBytes(32).toString('base64url')
  database.transaction(() => {
    revokeToken(database, userId)
    database.run(
      `INSERT INTO access_tokens (id, user_id, name, token_digest, token_prefix, created_at) VALUES (?, ?, ?, ?, ?, ?)`,
      randomUUID(),
      userId,
      name.trim(),
      digestOf(token),
      token.slice(0, SHOWN),
      new Date().toISOString(),
    )
  })
  return token
}

export function revokeToken(database: Database, userId: string) {
  database.run('UPDATE access_tokens SET status = 0 WHERE user_id = ? AND status = 1', userId)
}

export function describeToken(database: Database, userId: string): PatStatus {
  const token = database.get<{ token_prefix: string }>(
    'SELECT token_prefix FROM access_tokens WHERE user_id = ? AND status = 1 AND NOT is_banned',
    userId,
  )
  return {
    has_token: Boolean(token),
    token_prefix: token?.token_prefix ?? null,
    used_today: usesOf(database, userId),
    daily_quota: DAILY_QUOTA,
  }
}

/** Whose token it is. While somebody is banned, theirs is nobody's. */
export function findTokenOwner(database: Database, token: string): User | undefined {
  return database.get(
    `SELECT users.* FROM access_tokens JOIN users ON users.id = user_id
     WHERE token_digest = ? AND access_tokens.status = 1 AND NOT is_banned AND users.status = 1`,
    digestOf(token),
  )
}

/** Counts a record for the day, and for the token that brought it, if one did. */
export function countUse(database: Database, userId: string, token?: string) {
  if (usesOf(database, userId) >= DAILY_QUOTA) {
    throw new Refusal(429, `今天已极速记账 ${DAILY_QUOTA} 次，请明天再试，或打开禾禾记账记下这一笔`)
  }
  database.run(
    'INSERT INTO quick_records VALUES (?, ?, 1) ON CONFLICT DO UPDATE SET count = count + 1',
    userId,
    formatLocalDate(),
  )
  if (token) {
    database.run(
      'UPDATE access_tokens SET use_count = use_count + 1, last_used_at = ? WHERE token_digest = ?',
      new Date().toISOString(),
      digestOf(token),
    )
  }
}

function usesOf(database: Database, userId: string): number {
  const query = 'SELECT count FROM quick_records WHERE user_id = ? AND day = ?'
  return database.get<{ count: number }>(query, userId, formatLocalDate())?.count ?? 0
}
