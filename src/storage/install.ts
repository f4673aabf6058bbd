import { createDisposables } from '@/platform/disposables'
import { announce } from '@/platform/events'
import { followActiveBook } from './active-book'
import { tellChange } from './live'
import { resetRepositorySession } from './session'
import { openSyncBus } from './sync-bus'

/** Keeps this page in step with the login, and with the other pages of the same user. The result ends it. */
export function installRepository(): () => void {
  const { add, on, dispose } = createDisposables()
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
  return dispose
}
