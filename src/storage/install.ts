import { deviceDate, formatLocalDate } from '@/ledger/calendar'
import { leaveDatabases, returnToDatabases } from '@/platform/database-work'
import { createDisposables, type Disposables } from '@/platform/disposables'
import { announce } from '@/platform/events'
import { followActiveBook } from './active-book'
import { tellChange } from './live'
import { closeStore, resetRepositorySession } from './session'
import { catchUp, openSyncBus } from './sync-bus'

const MINUTE = 60_000

/** Keeps this page in step with the login, the day, and the other pages of the same user. The result ends it. */
export function installRepository(): () => void {
  const disposables = createDisposables()
  const { add, on, dispose } = disposables
  on(window, 'auth:logout', resetRepositorySession)
  on(window, 'storage', ({ key }: StorageEvent) => {
    tellChange()
    // Without a key the other page has emptied the whole storage.
    if (key === null || key === 'cq_user' || key === 'cq_token') {
      resetRepositorySession()
      announce('cq:vault-locked')
    } else followActiveBook(key)
  })
  add(openSyncBus())
  followDay(disposables)
  followLeaving(disposables)
  return dispose
}

/** Browsers keep the page that one leaves, and may bring it back as it was. Meanwhile the ledger is for other pages. */
function followLeaving({ on }: Disposables) {
  on(window, 'pagehide', () => {
    leaveDatabases()
    closeStore()
  })
  on(window, 'pageshow', ({ persisted }: PageTransitionEvent) => {
    if (!persisted) return
    returnToDatabases()
    tellChange()
    catchUp().catch((error) => console.warn('[LocalStore] 页面恢复后未能刷新:', error))
  })
}

/** What screens say of today, they read again when another day has begun. */
function followDay({ on, interval }: Disposables) {
  let known = today()
  const look = () => {
    if (document.hidden || today() === known) return
    known = today()
    tellChange()
  }
  on(document, 'visibilitychange', look)
  on(window, 'focus', look)
  interval(look, MINUTE)
}

/** Some screens go by the device's day, others by that in UTC+8. */
const today = () => `${deviceDate()} ${formatLocalDate()}`
