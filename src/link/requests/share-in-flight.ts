import type { SessionIdentity } from '@/storage/identity'
import { getApiBase } from './addresses'

const running = new Map<string, Promise<unknown>>()

/** Those who ask for the same thing while it is on its way wait for one answer. */
export function shareInFlight<T>(key: string, start: () => Promise<T>): Promise<T> {
  const shared = running.get(key) as Promise<T> | undefined
  if (shared) return shared
  const answer = start()
  const forget = () => running.delete(key)
  running.set(key, answer)
  answer.then(forget, forget)
  return answer
}

export const isInFlight = (key: string) => running.has(key)

/** Names a request so that another user, login, book or server never shares its answer. */
export function requestKey(kind: string, identity: SessionIdentity, ...details: (string | number)[]): string {
  return JSON.stringify([kind, getApiBase(), identity, ...details])
}
