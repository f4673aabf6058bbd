import { Type, type Static } from 'typebox'

export interface PrivacyStatus {
  /** Without a second factor, operators unlock with their login password. */
  has_2fa_configured: boolean
  is_unlocked: boolean
  remaining_seconds: number
}

export type UnlockRequest = Static<typeof UnlockRequest>
export const UnlockRequest = Type.Object({ code: Type.String() })

export interface Unlocked {
  /** Goes with every request from now on. */
  token: string
  /** In seconds. */
  expires_in: number
  /** With it come `secret`, `recovery_codes` and `otpauth_url`, this once. */
  is_new_setup: boolean
  secret?: string
  recovery_codes?: string[]
  otpauth_url?: string
}
