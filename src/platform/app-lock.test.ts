/*
 * Checks when the page locks, when it opens, and what it tells other pages and the shell. Each
 * test starts with a lock in localStorage and the listeners installed; other pages are played by
 * changing the storage and sending the event by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { appLocked, installAppLock, lockApp, setAppLocked } from './app-lock'
import { announce } from './events'

let uninstall = () => {}

beforeEach(() => {
  localStorage.clear()
  localStorage.setItem('cq_app_lock_v2', 'a lock')
  uninstall = installAppLock()
})

afterEach(() => {
  uninstall()
  delete window.AndroidBridge
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * A browser sends storage events only to the other pages, never to the one that wrote, so the
 * event is made here. A null key stands for a cleared storage.
 */
function changeElsewhere(key: string | null, value?: string) {
  if (key && value !== undefined) localStorage.setItem(key, value)
  else if (key) localStorage.removeItem(key)
  else localStorage.clear()
  window.dispatchEvent(new StorageEvent('storage', { key }))
}

function showPage(visibilityState: DocumentVisibilityState) {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(visibilityState)
  document.dispatchEvent(new Event('visibilitychange'))
}

const epoch = () => localStorage.getItem('cq_app_lock_epoch')

test('a page with a lock begins locked', () => {
  expect([appLocked.value, document.body.hasAttribute('data-cq-locked')]).toEqual([true, true])
})

// The last column is true when the page locks and writes a new epoch, false when it only locks,
// and undefined when it stays open.
test.each([
  ['the page is left', () => showPage('hidden'), true],
  ['the page is seen again', () => showPage('visible'), undefined],
  ['the shell asks for it', () => announce('lock-app-now'), true],
  ['someone signs out', () => announce('auth:logout'), true],
  ['another page locks', () => changeElsewhere('cq_app_lock_epoch', 'new'), false],
  ['another page changes the PIN', () => changeElsewhere('cq_app_lock_v2', 'another lock'), false],
  ['another person signs in elsewhere', () => changeElsewhere('cq_user', '{"id":8}'), false],
  ['another page says something else', () => changeElsewhere('cq_skin_theme', 'mint'), undefined],
])('when %s: locked here and told to the other pages: %s', (_, happen, isTold) => {
  setAppLocked(false)
  happen()
  expect(appLocked.value).toBe(isTold !== undefined)
  // The pattern fits a UUID of 36 characters, so the "new" written by the other page does not
  // count as this page's own epoch.
  expect(/^[\da-f-]{36}$/.test(epoch() ?? '')).toBe(isTold === true)
})

test.each(['cq_app_lock_v2', null])('when another page removes %s, this one opens', (key) => {
  changeElsewhere(key)
  expect(appLocked.value).toBe(false)
  // Without a stored lock, lockApp neither locks nor writes an epoch.
  lockApp()
  expect([appLocked.value, epoch()]).toEqual([false, null])
})

test('the shells learn whether there is a lock, also through one that fails', () => {
  const setAppLockProtection = vi.fn(() => {
    throw new Error('shell')
  })
  window.AndroidBridge = { setAppLockProtection }
  setAppLocked(false)
  changeElsewhere('cq_app_lock_v2')
  // The first call says true although the page is open: what counts is that a lock exists, not
  // that it is shut.
  expect(setAppLockProtection.mock.calls).toEqual([[true], [false]])
})

test("the operators' console is never locked", async () => {
  // The module must be loaded afresh after the address is replaced, since the copy imported above
  // was loaded under the former one. The lock from beforeEach is still stored.
  vi.resetModules()
  vi.stubGlobal('location', new URL('https://example.test/admin-console/'))
  const lock = await import('./app-lock')
  lock.installAppLock()()
  expect(lock.appLocked.value).toBe(false)
})
