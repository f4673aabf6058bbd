import { randomInt } from 'node:crypto'
import type { Database } from '../database/database'
import { digestOf } from '../requests/digest'
import { Refusal } from '../requests/refusal'

const TRIES = 5
const REST = 60_000
const HOUR = 3600_000
/** For all who have an account, and as many for all others: messages cost money, and strangers must leave the family theirs. */
const MESSAGES_AN_HOUR = 20

export const makeCode = () => String(randomInt(10 ** 6)).padStart(6, '0')

/** Makes a code for a phone, in the place of the one before. */
export function issueSmsCode(database: Database, phone: string, seconds: number): string {
  const now = Date.now()
  const code = makeCode()
  database.transaction(() => {
    database.run('DELETE FROM sms_codes WHERE sent_at <= ?', now - HOUR)
    const { last, count } = database.get<{ last: number | null; count: number }>(
      `WITH family AS (SELECT phone FROM users)
      SELECT max(sent_at) FILTER (WHERE phone = @phone) AS last,
        count(*) FILTER (WHERE (phone IN family) = (@phone IN family)) AS count
      FROM sms_codes`,
      { phone },
    )!
    const wait = (last ?? 0) + REST - now
    if (wait > 0) throw new Refusal(429, `请 ${Math.ceil(wait / 1000)} 秒后再获取验证码`)
    if (count >= MESSAGES_AN_HOUR) throw new Refusal(429, '最近发出的验证码太多了，请稍后再试')
    database.run(
      'INSERT INTO sms_codes (phone, digest, sent_at, ends_at, tries_left) VALUES (?, ?, ?, ?, ?)',
      phone,
      digestOf(code),
      now,
      now + seconds * 1000,
      TRIES,
    )
  })
  return code
}

/** Whether this is the code that was sent to a phone last. It serves once, and each try counts. */
export function spendSmsCode(database: Database, phone: string, typed: string): boolean {
  const last = database.get<{ id: number; digest: string; ends_at: number; tries_left: number }>(
    'SELECT * FROM sms_codes WHERE phone = ? ORDER BY id DESC LIMIT 1',
    phone,
  )
  if (!last || last.tries_left === 0 || last.ends_at <= Date.now()) return false
  const isRight = last.digest === digestOf(typed.trim())
  database.run('UPDATE sms_codes SET tries_left = ? WHERE id = ?', isRight ? 0 : last.tries_left - 1, last.id)
  return isRight
}
