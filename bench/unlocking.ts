/*
 * Sets the app lock for measurements, with a recovery code generated on each call.
 */
import { generateLockRecoveryCode, setAppLockPin } from '@/platform/app-lock/unlock'

export const lockWith = (pin: string) => setAppLockPin(pin, '', generateLockRecoveryCode())
