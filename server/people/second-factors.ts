import { randomBytes } from 'node:crypto'
import type { Database } from '../database/database'
import { seal, unseal } from '../database/sealed'
import { digestOf } from '../requests/digest'
import { randomCode } from './random-code'
import { stepOf, writeBase32 } from './totp'
import type { User } from './users'

const SECRET_BYTES = 20

export interface SecondFactor {
  secret: Buffer
  recoveryCodes: string[]
}

export const hasSecondFactor = (database: Database, userId: string) =>
  Boolean(database.get('SELECT 1 FROM second_factors WHERE user_id = ?', userId))

export const makeSecondFactor = (codes: number): SecondFactor => ({
  secret: randomBytes(SECRET_BYTES),
  recoveryCodes: Array.from({ length: codes }, () => randomCode(8)),
})

/** From now on somebody is asked for its codes. Nobody can read it again: they must have seen it, or see it now. */
export function keepSecondFactor(database: Database, userId: string, factor: SecondFactor) {
  database.transaction(() => {
    removeSecondFactor(database, userId)
    const sealed = seal(database, factor.secret)
    database.run('INSERT INTO second_factors (user_id, secret) VALUES (?, ?)', userId, sealed)
    for (const code of factor.recoveryCodes) {
      database.run('INSERT INTO recovery_codes (user_id, digest) VALUES (?, ?)', userId, digestOf(code))
    }
  })
}

export function removeSecondFactor(database: Database, userId: string) {
  database.run('DELETE FROM second_factors WHERE user_id = ?', userId)
}

/** As its owner takes it into an application, or copies it by hand. */
export function describeSecondFactor({ secret, recoveryCodes }: SecondFactor, { phone: name }: User) {
  const written = writeBase32(secret)
  const issuer = encodeURIComponent('禾禾记账')
  return {
    secret: written,
    recovery_codes: recoveryCodes.map((code) => `${code.slice(0, 4)}-${code.slice(4)}`),
    otpauth_url: `otpauth://totp/${issuer}:${encodeURIComponent(name)}?secret=${written}&issuer=${issuer}`,
  }
}

/** A phone shows the same code for half a minute, also once it is spent. */
export const CODE_REFUSED = '动态口令或恢复码不对，或已经用过，请核对或换一个再试'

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
