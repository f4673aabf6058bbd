import { beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, refusal, signInHere, until } from '@/link/test-household'
import { logout } from '@/link/login/change-login'
import { createDisposables } from '@/platform/disposables'
import { ledgerUsable, promptLoginIfNeeded, refreshLoginState } from './login-state'
import { open } from './navigation'
import { followWebEntryLogin } from './web-entry-login'

const page = vi.hoisted(() => ({ webEntry: '' }))

vi.mock('@/platform/run-mode', async (original) => ({
  ...(await original<object>()),
  get WEB_ENTRY_ID() {
    return page.webEntry
  },
}))

beforeEach(async () => {
  emptyDevice()
  page.webEntry = ''
  await signInHere()
  refreshLoginState()
  Object.assign(open, { keypad: true, login: false })
})

const endLogin = () => localStorage.setItem('cq_remote_auth_required', 'user-1')

test.each([
  ['the login has ended', endLogin, true],
  ['the same person has signed in again', () => signInHere({ token: 'token-2' }), true],
  ['another person has signed in', () => signInHere({ userId: 'user-2', token: 'token-2' }), false],
  ['the person has signed out', logout, false],
])('after %s, what was being typed is open: %s', async (_, happen, isOpen) => {
  await happen()
  refreshLoginState()
  expect(open.keypad).toBe(isOpen)
})

test('only the page for borrowed browsers closes the ledger with the login', () => {
  endLogin()
  promptLoginIfNeeded()
  expect([ledgerUsable.value, open.login]).toEqual([true, false])

  page.webEntry = 'x'.repeat(24)
  promptLoginIfNeeded()
  expect([ledgerUsable.value, open.login, open.keypad]).toEqual([false, true, false])
})

test('on a borrowed browser a login that was ended elsewhere closes the ledger', async () => {
  page.webEntry = 'x'.repeat(24)
  answerRequests({ 'GET /api/auth/me': refusal(401) })
  const scope = createDisposables()
  scope.on(window, 'auth:remote-expired', refreshLoginState)
  followWebEntryLogin(scope)
  expect(ledgerUsable.value).toBe(true)
  document.dispatchEvent(new Event('visibilitychange'))
  await until(() => !ledgerUsable.value)
  scope.dispose()
})
