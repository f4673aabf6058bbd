import { beforeEach, describe, expect, test, vi } from 'vitest'
import { appLocked } from '@/platform/app-lock'
import { listen } from '@/platform/events'
import { logout, setAuthToken } from './change-login'
import {
  credentialStorageNotice,
  getAuthToken,
  isRemoteAuthRequired,
  migrateStoredToken,
  readCloudCredential,
  storeCloudCredential,
} from './credentials'
import { getVaultToken, setVaultToken } from './privileges'
import { answerRequests, emptyDevice, signInHere } from '../test-household'

const TAB_KEY = 'cq_cloud_session_v1'

beforeEach(() => {
  emptyDevice()
  delete window.AndroidBridge
})

/** The page's own memory of the login is gone then. */
async function afterReload() {
  vi.resetModules()
  return import('./credentials')
}

test('the token lives in the tab, and local storage holds an anchor only', async () => {
  await signInHere()
  expect(localStorage.getItem('cq_token')).toMatch(/^local-session:[\w-]{36}$/)
  expect(JSON.stringify({ ...localStorage })).not.toContain('token-1')
  expect((await afterReload()).getAuthToken()).toBe('token-1')
})

test('a new tab, or a login in another one, leaves the ledger open and asks for a new login', async () => {
  await signInHere()
  localStorage.setItem('cq_token', 'local-session:another tab')
  expect(getAuthToken()).toBeUndefined()
  expect(isRemoteAuthRequired()).toBe(true)

  sessionStorage.removeItem(TAB_KEY)
  expect((await afterReload()).isRemoteAuthRequired()).toBe(true)
})

test.each(['', 'local-session:x', 'x'.repeat(32_769)])('the token %.20s is refused', (token) => {
  expect(() => storeCloudCredential(token)).toThrow('云登录凭据无效')
  expect(localStorage.getItem('cq_token')).toBeNull()
})

describe('with the secure store of a shell', () => {
  test('the token never enters the tab', async () => {
    let kept = ''
    window.AndroidBridge = {
      readSecureCredential: () => kept,
      writeSecureCredential: (text) => ((kept = text), true),
    }
    storeCloudCredential('token-1')
    expect(JSON.parse(kept)).toEqual({ anchor: localStorage.getItem('cq_token'), token: 'token-1' })
    expect(sessionStorage.getItem(TAB_KEY)).toBeNull()
    expect((await afterReload()).readCloudCredential()).toBe('token-1')
  })

  test('a store that forgets leaves a login for this run', async () => {
    window.AndroidBridge = { readSecureCredential: () => '', writeSecureCredential: () => true }
    storeCloudCredential('token-1')
    expect(readCloudCredential()).toBe('token-1')
    expect(credentialStorageNotice()).toContain('仅本次运行可连接云端')
    expect((await afterReload()).readCloudCredential()).toBeUndefined()
  })
})

test('a token that an older install left in the open moves behind an anchor', () => {
  localStorage.setItem('cq_token', 'raw')
  expect(readCloudCredential()).toBe('raw')
  migrateStoredToken()
  expect(localStorage.getItem('cq_token')).toMatch(/^local-session:/)
  expect(readCloudCredential()).toBe('raw')
})

test('nothing is sent in the name of a locked application', async () => {
  await signInHere()
  appLocked.value = true
  expect(getAuthToken()).toBeUndefined()
  expect(isRemoteAuthRequired()).toBe(false)
})

test('another login takes the right to see the vault away', async () => {
  await signInHere()
  setVaultToken('vault')
  expect(getVaultToken()).toBe('vault')
  setAuthToken('token-2')
  expect(getVaultToken()).toBeUndefined()
})

test('signing out leaves nothing of the login', async () => {
  await signInHere()
  const requests = answerRequests({})
  const left = vi.fn()
  const stop = listen('auth:logout', left)
  logout()
  stop()
  expect(left).toHaveBeenCalled()
  expect(requests.map(({ path, headers }) => [path, headers.get('authorization')])).toEqual([
    ['/api/auth/logout', 'Bearer token-1'],
  ])
  expect(readCloudCredential()).toBeUndefined()
  for (const storage of [localStorage, sessionStorage]) {
    expect(JSON.stringify({ ...storage })).not.toMatch(/token-1|cq_user"/)
  }
})
