import { Refusal } from '../requests/refusal'

const FREE_TRIALS = { account: 5, address: 20 }
const FIRST_WAIT = 5_000
const LONGEST_WAIT = 5 * 60_000
const FORGOTTEN_AFTER = 60 * 60_000
const MOST_REMEMBERED = 10_000

interface Failures {
  count: number
  last: number
}

/** Makes whoever guesses passwords wait longer after each wrong one, for each account and each address. */
export function createPasswordTrials(now: () => number = Date.now) {
  const remembered = new Map<string, Failures>()

  /**
   * Runs one trial, which tells whether the password was right. It counts as wrong until then, so that a hundred trials
   * at once gain nothing over a hundred in a row.
   */
  async function attempt(account: string, address: string, trial: () => Promise<boolean>): Promise<boolean> {
    const accountKey = `account ${account}`
    const addressKey = `address ${address}`
    const wait = Math.max(waitOf(accountKey, FREE_TRIALS.account), waitOf(addressKey, FREE_TRIALS.address))
    if (wait > 0) throw new Refusal(429, `密码尝试过于频繁，请 ${Math.ceil(wait / 1000)} 秒后再试`)

    count(accountKey)
    count(addressKey)
    const right = await trial()
    if (right) {
      remembered.delete(accountKey)
      // The other wrong ones from this address stand: a guesser may well have an account of his own.
      const failures = remembered.get(addressKey)
      if (failures) failures.count -= 1
    }
    return right
  }

  function waitOf(key: string, free: number): number {
    const failures = recall(key)
    if (!failures || failures.count < free) return 0
    const pause = Math.min(FIRST_WAIT * 2 ** (failures.count - free), LONGEST_WAIT)
    return failures.last + pause - now()
  }

  function count(key: string) {
    if (remembered.size >= MOST_REMEMBERED) [...remembered.keys()].forEach(recall)
    remembered.set(key, { count: (recall(key)?.count ?? 0) + 1, last: now() })
  }

  /** An hour without a wrong password clears the slate. */
  function recall(key: string): Failures | undefined {
    const failures = remembered.get(key)
    if (!failures || failures.last > now() - FORGOTTEN_AFTER) return failures
    remembered.delete(key)
    return undefined
  }

  return { attempt }
}

export type PasswordTrials = ReturnType<typeof createPasswordTrials>
