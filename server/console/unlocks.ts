import { randomBytes } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import { digestOf } from '../requests/digest'

export const UNLOCKED_SECONDS = 900

type Sender = Pick<FastifyRequest, 'login' | 'headers'>

/** Knows which logins may see everything in clear, and until when. It keeps that in memory: a restart locks them all. */
export function createUnlocks() {
  const unlocks = new Map<string, { digest: string; until: number }>()

  function open({ login }: Pick<Sender, 'login'>): string {
    for (const [id, { until }] of unlocks) if (until <= Date.now()) unlocks.delete(id)
    const token = randomBytes(32).toString('base64url')
    unlocks.set(login, { digest: digestOf(token), until: Date.now() + UNLOCKED_SECONDS * 1000 })
    return token
  }

  /** How long the token of a request is still good. */
  function secondsLeft({ login, headers }: Sender): number {
    const unlock = unlocks.get(login)
    if (unlock?.digest !== digestOf(String(headers['x-admin-privilege-token']))) return 0
    return Math.max(0, Math.ceil((unlock.until - Date.now()) / 1000))
  }

  /** Whoever locks has already thrown the token away. */
  const close = ({ login }: Pick<Sender, 'login'>) => void unlocks.delete(login)

  return { open, secondsLeft, close }
}

export type Unlocks = ReturnType<typeof createUnlocks>
