import { Type, type Static } from 'typebox'
import type { NewSecondFactor } from './security'

export interface PrivacyStatus {
  /** Without a second factor, operators unlock with their login password. */
  has_2fa_configured: boolean
  is_unlocked: boolean
  remaining_seconds: number
}

export type UnlockRequest = Static<typeof UnlockRequest>
export const UnlockRequest = Type.Object({ code: Type.String() })

export interface Unlocked extends Partial<NewSecondFactor> {
  /** Goes with every request from now on. */
  token: string
  /** In seconds. */
  expires_in: number
  /** With it comes a second factor, this once. */
  is_new_setup: boolean
}
