import { appStorage } from '../app-storage'
import type { LockMode } from './lock-record'

// Older versions kept the PIN or the gesture as it was typed. Its first unlock puts a digest in its place.

interface OlderLock {
  mode: LockMode
  secret: string
}

const KEYS = ['cq_lock_mode', 'cq_lock_pwd', 'cq_lock_pattern', 'cq_lock_gesture']
/** Once said no more than that there was a lock. */
const NO_SECRET = '1'

export function readOlderLock(): OlderLock | undefined {
  const [mode, pin, pattern, gesture] = KEYS.map((key) => appStorage.getItem(key))
  const lock: OlderLock =
    mode === 'pin'
      ? { mode, secret: pin ?? '' }
      : { mode: 'gesture', secret: (pattern || gesture || '').replaceAll('-', ',').trim() }
  return lock.secret && lock.secret !== NO_SECRET ? lock : undefined
}

export const removeOlderLock = () => KEYS.forEach((key) => appStorage.removeItem(key))
