import { randomUUID } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'
import { isIP } from 'node:net'
import { Refusal } from '../requests/refusal'

const GOOD_FOR = 5 * 60_000

/** The page that asks. Its host is the name for which browsers make and find passkeys. */
export interface Place {
  origin: string
  host: string
}

type Purpose = 'registration' | 'authentication'

interface Challenge extends Place {
  userId: string
  purpose: Purpose
  text: string
  until: number
}

/** A page names itself when it sends something; otherwise there is only where it came from. */
export function findPlace({ origin, referer }: IncomingHttpHeaders): Place | undefined {
  const address = origin ?? referer
  if (!address || !URL.canParse(address)) return undefined
  const { origin: page, hostname } = new URL(address)
  // Browsers make no passkeys for numbers.
  return !hostname || isIP(hostname.replace(/^\[|\]$/g, '')) ? undefined : { origin: page, host: hostname }
}

/** What passkeys have to sign: each serves once, for one person and one purpose. */
export function createChallenges() {
  const open = new Map<string, Challenge>()

  function keep(challenge: Omit<Challenge, 'until'>): string {
    for (const [id, { until }] of open) if (until <= Date.now()) open.delete(id)
    const id = randomUUID()
    open.set(id, { ...challenge, until: Date.now() + GOOD_FOR })
    return id
  }

  function take(id: string, userId: string, purpose: Purpose): Challenge {
    const challenge = open.get(id)
    if (challenge?.userId !== userId || challenge.purpose !== purpose) throw new Refusal(400, EXPIRED)
    open.delete(id)
    if (challenge.until <= Date.now()) throw new Refusal(400, EXPIRED)
    return challenge
  }

  return { keep, take }
}

const EXPIRED = '这次验证已失效，请重新开始，或使用金库 PIN'
