import { Type, type Static } from 'typebox'

/** Nobody can read it again: it is shown this once. */
export interface NewSecondFactor {
  /** For an authenticator, in Base32. */
  secret: string
  recovery_codes: string[]
  otpauth_url: string
}

export type SecondFactorChange = Static<typeof SecondFactorChange>
export const SecondFactorChange = Type.Object({
  enabled: Type.Boolean(),
  /** What the authenticator shows for the new secret. */
  totp_code: Type.Optional(Type.String()),
})

export interface WebEntry {
  /** Empty until there is one. */
  path: string
}
