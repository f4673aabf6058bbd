import { deviceDate, formatLocalDate } from '@/ledger/calendar'
import { createDisposables, type Disposables } from '@/platform/disposables'
import { announce } from '@/platform/events'
import { followActiveBook } from './active-book'
import { tellChange } from './live'
import { resetRepositorySession } from './session'
import { openSyncBus } from './sync-bus'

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
  return dispose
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
