import { remember } from '../remember'

// Whoever guesses waits longer and longer: from the fifth wrong PIN on, after a reload, and in every tab.

const KEY = 'cq_app_lock_attempts'
const FREE_ATTEMPTS = 4
const LONGEST_WAIT = 60_000

export function secondsToWait(): number {
  const left = readAttempts().until - Date.now()
  // A clock that was wrong and has been set back must not keep its owner out for years.
  return left > 0 && left <= LONGEST_WAIT ? Math.ceil(left / 1000) : 0
}

export function countFailure() {
  const count = readAttempts().count + 1
  remember(KEY, JSON.stringify({ count, until: Date.now() + waitAfter(count) }))
}

export const forgetFailures = () => localStorage.removeItem(KEY)

function waitAfter(failures: number) {
  const doublings = failures - FREE_ATTEMPTS - 1
  return doublings < 0 ? 0 : Math.min(LONGEST_WAIT, 1000 * 2 ** doublings)
}

function readAttempts() {
  const { count, until } = parse(localStorage.getItem(KEY)) ?? {}
  return {
    count: Number.isSafeInteger(count) && count > 0 ? count : 0,
    until: Number.isFinite(until) ? until : 0,
  }
}

function parse(text: string | null) {
  try {
    return JSON.parse(text ?? '{}')
  } catch {
    return undefined
  }
}
