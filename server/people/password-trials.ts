import { Refusal } from '../requests/refusal'

/** How much is free before somebody has to wait. */
const FREE = { account: 5, login: 5, address: 20, newcomers: 20 }
const FIRST_WAIT = 5_000
const LONGEST_WAIT = 5 * 60_000
const FORGOTTEN_AFTER = 60 * 60_000
const MOST_REMEMBERED = 10_000

/** Whom a trial is counted for: the account or login that it is about, and the address that it comes from. */
type Counted = { [Kind in keyof typeof FREE]?: string }

interface Trials {
  count: number
  last: number
}

/** Makes whoever guesses passwords, or registers one account after the other, wait longer after each time. */
export function createPasswordTrials(now: () => number = Date.now) {
  const remembered = new Map<string, Trials>()

  /**
   * Runs one trial, which tells whether the password was right. It counts as wrong until then, so that a hundred trials
   * at once gain nothing over a hundred in a row.
   */
  async function attempt(counted: Counted, trial: () => Promise<boolean>): Promise<boolean> {
    count('密码尝试', counted)
    if (!(await trial())) {
      for (const key of keysOf(counted)) remembered.set(key, { count: recall(key)?.count ?? 1, last: now() })
      return false
    }
    const { address, ...own } = counted
    for (const key of keysOf(own)) remembered.delete(key)
    // The other wrong ones from this address stand: a guesser may well have an account of his own.
    const trials = remembered.get(`address ${address}`)
    if (trials) trials.count -= 1
    return true
  }

  const welcome = (address: string) => count('注册', { newcomers: address })

  function count(what: string, counted: Counted) {
    const wait = Math.max(
      ...Object.entries(counted).map(([kind, name]) => waitOf(kind as keyof Counted, name)),
    )
    if (wait > 0) throw new Refusal(429, `${what}过于频繁，请 ${Math.ceil(wait / 1000)} 秒后再试`)
    if (remembered.size >= MOST_REMEMBERED) [...remembered.keys()].forEach(recall)
    for (const key of keysOf(counted)) {
      remembered.set(key, { count: (recall(key)?.count ?? 0) + 1, last: now() })
    }
  }

  function waitOf(kind: keyof Counted, name: string): number {
    const trials = recall(`${kind} ${name}`)
    if (!trials || trials.count < FREE[kind]) return 0
    const pause = Math.min(FIRST_WAIT * 2 ** (trials.count - FREE[kind]), LONGEST_WAIT)
    return trials.last + pause - now()
  }

  /** An hour without another one clears the slate. */
  function recall(key: string): Trials | undefined {
    const trials = remembered.get(key)
    if (!trials || trials.last > now() - FORGOTTEN_AFTER) return trials
    remembered.delete(key)
    return undefined
  }

  return { attempt, welcome }
}

const keysOf = (counted: Counted) => Object.entries(counted).map(([kind, name]) => `${kind} ${name}`)

export type PasswordTrials = ReturnType<typeof createPasswordTrials>
