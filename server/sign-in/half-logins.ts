import { randomBytes } from 'node:crypto'
import { digestOf } from '../requests/digest'
import type { User } from '../people/users'

const GOOD_FOR = 5 * 60_000

/** Knows who has given their password and still owes the code of their second factor. */
export function createHalfLogins() {
  const waiting = new Map<string, { user: User; until: number }>()

  function open(user: User): string {
    for (const [digest, { until }] of waiting) if (until <= Date.now()) waiting.delete(digest)
    const token = randomBytes(32).toString('base64url')
    waiting.set(digestOf(token), { user, until: Date.now() + GOOD_FOR })
    return token
  }

  function find(token: string): User | undefined {
    const login = waiting.get(digestOf(token))
    return login && login.until > Date.now() ? login.user : undefined
  }

  const close = (token: string) => void waiting.delete(digestOf(token))

  return { open, find, close }
}
