import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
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
afterEach(() => void vi.unstubAllGlobals())

/** The page's own memory of the login is gone then. */
async function afterReload() {
  vi.resetModules()
  return import('./credentials')
}

/** A page that begins now: its modules are fresh copies. */
async function openPage({ isInstalled = false } = {}) {
  vi.stubGlobal('matchMedia', () => ({ matches: isInstalled }))
  sessionStorage.clear()
  const page = await afterReload()
  await page.takeUpLogin()
  return page
}

async function openInstalled() {
  localStorage.setItem('cq_user', '{"id":"user-1"}')
  const page = await openPage({ isInstalled: true })
  await page.storeCloudCredential('token-1')
  return page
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

test.each(['', 'local-session:x', 'x'.repeat(32_769)])('the token %.20s is refused', async (token) => {
  await expect(storeCloudCredential(token)).rejects.toThrow('云登录凭据无效')
  expect(localStorage.getItem('cq_token')).toBeNull()
})

describe('with the secure store of a shell', () => {
  test('the token never enters the tab', async () => {
    let kept = ''
    window.AndroidBridge = {
      readSecureCredential: () => kept,
      writeSecureCredential: (text) => ((kept = text), true),
    }
    await storeCloudCredential('token-1')
    expect(JSON.parse(kept)).toEqual({ anchor: localStorage.getItem('cq_token'), token: 'token-1' })
    expect(sessionStorage.getItem(TAB_KEY)).toBeNull()
    expect((await afterReload()).readCloudCredential()).toBe('token-1')
  })

  test('a store that forgets leaves a login for this run', async () => {
    window.AndroidBridge = { readSecureCredential: () => '', writeSecureCredential: () => true }
    await storeCloudCredential('token-1')
    expect(readCloudCredential()).toBe('token-1')
    expect(credentialStorageNotice()).toContain('仅本次运行可连接云端')
    expect((await afterReload()).readCloudCredential()).toBeUndefined()
  })
})

describe('installed from the browser', () => {
  test('the login is there after a restart, and nowhere in the open', async () => {
    await openInstalled()
    expect(JSON.stringify([{ ...localStorage }, { ...sessionStorage }])).not.toContain('token-1')
    const restarted = await openPage({ isInstalled: true })
    expect(restarted.getAuthToken()).toBe('token-1')
    expect(restarted.credentialStorageNotice()).toContain('云登录凭据使用系统密钥保护')
  })

  test('a tab beside it uses its login and renews it', async () => {
    const application = await openInstalled()
    const tab = await openPage()
    expect(tab.getAuthToken()).toBe('token-1')
    await tab.storeCloudCredential('token-2')
    expect(application.getAuthToken()).toBeUndefined()
    await application.takeUpLogin()
    expect(application.getAuthToken()).toBe('token-2')
  })

  test('after a sign-out a tab keeps its login for itself', async () => {
    await openInstalled()
    const tab = await openPage()
    tab.clearCloudCredential()
    await tab.storeCloudCredential('token-2')
    expect(sessionStorage.getItem(TAB_KEY)).toContain('token-2')
    expect((await openPage({ isInstalled: true })).getAuthToken()).toBeUndefined()
  })

  test('a store that can’t be read is empty, and one that can’t be written leaves a login for this run', async () => {
    await openInstalled()
    vi.stubGlobal('indexedDB', { open: () => expect.fail('broken') })
    const page = await openPage({ isInstalled: true })
    expect(page.getAuthToken()).toBeUndefined()
    await page.storeCloudCredential('token-2')
    expect(page.getAuthToken()).toBe('token-2')
    expect(page.credentialStorageNotice()).toContain('仅本次运行可连接云端')
  })
})

test('a token that an older install left in the open moves behind an anchor', async () => {
  localStorage.setItem('cq_token', 'raw')
  expect(readCloudCredential()).toBe('raw')
  await migrateStoredToken()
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
  await setAuthToken('token-2')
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
