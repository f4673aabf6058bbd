import { ref } from 'vue'
import { holdsRecord } from './app-lock/lock-record'
import { readOlderLock } from './app-lock/older-lock'
import { androidBridge, askShell, desktopBridge } from './bridges'
import { createDisposables } from './disposables'
import { announce } from './events'
import { remember } from './remember'
import { IS_ADMIN_CONSOLE } from './run-mode'

// When the ledger is hidden, and when it shows again. `app-lock/unlock.ts` judges who may open it.

const EPOCH_KEY = 'cq_app_lock_epoch'
const LOCK_KEYS = /^cq_(app_lock_(v2|epoch)|lock_(mode|pwd|pattern|gesture))$/

/** True while the app lock hides the ledger; no request carries the login meanwhile. */
export const appLocked = ref(false)

let generation = 0

/** Another number with every lock and unlock: a check that began before must not decide what holds now. */
export const lockGeneration = () => generation

export const isAppLockConfigured = () => holdsRecord() || readOlderLock() !== undefined

export function setAppLocked(locked: boolean) {
  appLocked.value = locked
  generation++
  document.body.toggleAttribute('data-cq-locked', locked)
  sessionStorage.removeItem('cq_session_unlocked')
  const isConfigured = isAppLockConfigured()
  askShell(() => androidBridge()?.setAppLockProtection?.(isConfigured))
  askShell(() => desktopBridge()?.setAppLockProtection?.(isConfigured))
  announce(locked ? 'cq:app-locked' : 'app-unlocked')
}

/** Hides the ledger where a lock is set, in this page and, unless told otherwise, in every other one. */
export function lockApp(rotateEpoch = true) {
  if (!isAppLockConfigured()) return
  setAppLocked(true)
  if (rotateEpoch) remember(EPOCH_KEY, crypto.randomUUID())
}

/** Begins locked where a lock is set, and locks again whenever someone else could take the device. The result ends it. */
export function installAppLock(): () => void {
  const { on, dispose } = createDisposables()
  if (IS_ADMIN_CONSOLE) return dispose
  setAppLocked(isAppLockConfigured())
  on(window, 'lock-app-now', () => lockApp())
  on(window, 'auth:logout', () => lockApp())
  on(document, 'visibilitychange', () => document.visibilityState === 'hidden' && lockApp())
  on(window, 'storage', ({ key }: StorageEvent) => followOtherPage(key))
  return dispose
}

/** Without a key, the other page has emptied the whole storage. */
function followOtherPage(key: string | null) {
  if (key === 'cq_user') lockApp(false)
  else if (key === null || LOCK_KEYS.test(key)) setAppLocked(isAppLockConfigured())
}
