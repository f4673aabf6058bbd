import { randomBytes } from 'node:crypto'
import type { Database } from '../database/database'
import { seal, unseal } from '../database/sealed'
import { digestOf } from '../requests/digest'
import { randomCode } from './random-code'
import { stepOf, writeBase32 } from './totp'
import type { User } from './users'

const SECRET_BYTES = 20
const RECOVERY_CODES = 5

export const hasSecondFactor = (database: Database, userId: string) =>
  Boolean(database.get('SELECT 1 FROM second_factors WHERE user_id = ?', userId))

/** Gives somebody a second factor. Nobody can read it again: what is returned must be shown to them now. */
export function addSecondFactor(database: Database, { id, phone: name }: Pick<User, 'id' | 'phone'>) {
  const bytes = randomBytes(SECRET_BYTES)
  const codes = Array.from({ length: RECOVERY_CODES }, () => randomCode(8))
  database.transaction(() => {
    database.run('INSERT INTO second_factors (user_id, secret) VALUES (?, ?)', id, seal(database, bytes))
    for (const code of codes) {
      database.run('INSERT INTO recovery_codes (user_id, digest) VALUES (?, ?)', id, digestOf(code))
    }
  })
  const secret = writeBase32(bytes)
  const issuer = encodeURIComponent('禾禾记账')
  return {
    secret,
    recovery_codes: codes.map((code) => `${code.slice(0, 4)}-${code.slice(4)}`),
    otpauth_url: `otpauth://totp/${issuer}:${encodeURIComponent(name)}?secret=${secret}&issuer=${issuer}`,
  }
}

/** Whether this is somebody's code of the moment, or a recovery code. The one serves once for each purpose, the other once. */
export function spendCode(
  database: Database,
  userId: string,
  typed: string,
  purpose: 'sign_in' | 'unlock',
): boolean {
  const code = typed.replace(/[\s-]/g, '').toUpperCase()
  const recover = 'DELETE FROM recovery_codes WHERE user_id = ? AND digest = ? RETURNING digest'
  if (database.get(recover, userId, digestOf(code))) return true

  const factor = database.get<{ secret: Buffer }>(
    'SELECT secret FROM second_factors WHERE user_id = ?',
    userId,
  )
  const step = factor && stepOf(unseal(database, factor.secret), code)
  if (!step) return false
  const column = `${purpose}_step`
  const spend = `UPDATE second_factors SET ${column} = @step WHERE user_id = @userId AND ${column} < @step RETURNING user_id`
  return Boolean(database.get(spend, { userId, step }))
}
