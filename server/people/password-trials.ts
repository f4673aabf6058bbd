import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { digestOf } from '../requests/digest'

/** How much is free before somebody has to wait. */
const FREE = {
  account: 5,
  home: 5,
  login: 5,
  factor: 5,
  vault: 3,
  entrance: 5,
  guest: 5,
  network: 20,
  newcomers: 20,
  codes: 5,
}
const FIRST_WAIT = 5_000
const LONGEST_WAIT = 5 * 60_000
const FORGOTTEN_AFTER = 60 * 60_000

/** Right ones do not clear these of the wrong ones: a guesser may well have an account or an invitation of his own. */
const REMEMBERED = ['guest', 'network']

/** Whom a trial is counted for: the account, login or vault that it is about, who tries it and from which network. */
type Counted = { [Kind in keyof typeof FREE]?: string }

interface Trials {
  count: number
  tried_at: number
}

/**
 * Makes whoever guesses passwords, registers one account after the other, or has codes sent to one phone after the other wait
 * longer after each time. A restart of the server frees nobody.
 */
export function createPasswordTrials(database: Database, now: () => number = Date.now) {
  /**
   * Runs one trial, which tells whether the password was right. It counts as wrong until then, so that a hundred trials
   * at once gain nothing over a hundred in a row.
   */
  async function attempt(
    counted: Counted,
    trial: () => Promise<boolean>,
    what = '密码尝试',
  ): Promise<boolean> {
    count(what, counted)
    const right = await trial()
    database.transaction(() => {
      for (const [kind, name] of Object.entries(counted)) {
        const key = keyOf(kind, name)
        if (!right) {
          database.run('UPDATE password_trials SET tried_at = ? WHERE name = ?', now(), key)
        } else if (REMEMBERED.includes(kind)) {
          database.run('UPDATE password_trials SET count = count - 1 WHERE name = ?', key)
        } else {
          database.run('DELETE FROM password_trials WHERE name = ?', key)
        }
      }
    })
    return right
  }

  const welcome = (network: string) => count('注册', { newcomers: network })
  const askForCode = (network: string) => count('获取验证码', { codes: network })

  function count(what: string, counted: Counted) {
    database.transaction(() => {
      // An hour without another one clears the slate.
      database.run('DELETE FROM password_trials WHERE tried_at <= ?', now() - FORGOTTEN_AFTER)
      const wait = Math.max(
        ...Object.entries(counted).map(([kind, name]) => waitOf(kind as keyof Counted, name)),
      )
      if (wait > 0) throw new Refusal(429, `${what}过于频繁，请 ${Math.ceil(wait / 1000)} 秒后再试`)
      for (const [kind, name] of Object.entries(counted)) {
        database.run(
          `INSERT INTO password_trials VALUES (@name, 1, @now)
          ON CONFLICT DO UPDATE SET count = count + 1, tried_at = @now`,
          { name: keyOf(kind, name), now: now() },
        )
      }
    })
  }

  function waitOf(kind: keyof Counted, name: string): number {
    const query = 'SELECT count, tried_at FROM password_trials WHERE name = ?'
    const trials = database.get<Trials>(query, keyOf(kind, name))
    if (!trials || trials.count < FREE[kind]) return 0
    const pause = Math.min(FIRST_WAIT * 2 ** (trials.count - FREE[kind]), LONGEST_WAIT)
    return trials.tried_at + pause - now()
  }

  return { attempt, welcome, askForCode }
}

/** To count it is enough to know again who it was. */
const keyOf = (kind: string, name: string) => digestOf(`${kind} ${name}`)

export type PasswordTrials = ReturnType<typeof createPasswordTrials>
