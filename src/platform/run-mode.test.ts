/*
 * Loads the module under test anew for each address and user agent, because it reads the path into
 * constants on import. The bridges on window are looked up at each call, so a test can swap them
 * on a page that is already loaded. Storage, modules, globals and bridges are reset around each
 * test, as each of them can change the answers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AndroidBridge } from './bridges'

/**
 * Four characters six times make 24, the shortest entry that the path pattern accepts.
 */
const ENTRY = 'k3_-'.repeat(6)

beforeEach(() => {
  localStorage.clear()
  vi.resetModules()
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  delete window.AndroidBridge
  delete window.DesktopBridge
  delete window.NativeRuntime
})

/** Loads the page anew at an address; some answers are fixed by then. */
function openPage(address = 'https://example.test/', agent = 'Mozilla/5.0') {
  // Both stubs must stand before the import, which evaluates the path at once.
  vi.stubGlobal('location', new URL(address))
  vi.stubGlobal('navigator', { userAgent: agent })
  return import('./run-mode')
}

const bridge = (members: AndroidBridge) => void (window.AndroidBridge = members)

const broken = (): never => {
  throw new Error('shell')
}

// The pattern takes 24 to 86 characters and at most one closing slash: the slice leaves 23, the
// last case has 87, and a dot is not among the allowed characters. The console, by contrast, needs
// its closing slash.
test.each([
  ['/admin-console/', true, '', { 'X-CoinQuill-Admin-Login': '1' }],
  ['/admin-console', false, '', {}],
  [`/ledger/${ENTRY}`, false, ENTRY, { 'X-CoinQuill-Web-Entry': ENTRY }],
  [`/ledger/${ENTRY}/`, false, ENTRY, { 'X-CoinQuill-Web-Entry': ENTRY }],
  [`/ledger/${ENTRY}//`, false, '', {}],
  [`/ledger/${ENTRY.slice(1)}`, false, '', {}],
  [`/ledger/${ENTRY}.`, false, '', {}],
  [`/ledger/${'a'.repeat(87)}`, false, '', {}],
])('%s: console %s, entry "%s"', async (path, isConsole, entry, headers) => {
  const mode = await openPage(`https://example.test${path}`)
  expect([mode.IS_ADMIN_CONSOLE, mode.WEB_ENTRY_ID, mode.entryHeaders()]).toEqual([isConsole, entry, headers])
})

test('the console and the entry page never count as a shell', async () => {
  bridge({})
  expect((await openPage(`https://example.test/ledger/${ENTRY}`)).isNativeShell()).toBe(false)
  // Without this the second import would return the module that still holds the entry from the
  // first address.
  vi.resetModules()
  expect((await openPage()).isNativeShell()).toBe(true)
})

// A localhost with port 8008 is a plain web page, while one without a port counts as native and,
// with no platform named, as android.
test.each([
  ['http://127.0.0.1:8008/', 'Mozilla/5.0', 'web'],
  ['http://localhost:8008/', 'Mozilla/5.0', 'web'],
  ['http://localhost/', 'Mozilla/5.0', 'android'],
  ['file:///app/index.html', 'Mozilla/5.0', 'windows'],
  ['https://example.test/', 'Mozilla/5.0 (Linux; HUAWEI P40)', 'harmonyos'],
])('%s in %s runs on %s', async (address, agent, platform) => {
  const mode = await openPage(address, agent)
  expect(mode.getClientPlatform()).toBe(platform)
  expect(mode.isPlainWeb()).toBe(platform === 'web' || platform === 'harmonyos')
})

test('a shell that fails to name its platform is asked otherwise', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  bridge({ getDevicePlatform: broken })
  window.NativeRuntime = { getPlatform: () => 'ios' }
  expect((await openPage()).getClientPlatform()).toBe('ios')
  // An unknown name such as 'tablet' is passed over, and the bridge's second question decides.
  bridge({ getDevicePlatform: () => 'tablet', isHarmonyOS: () => true })
  expect((await openPage()).getClientPlatform()).toBe('harmonyos')
})

test('the version is the one the shell reports, and is remembered', async () => {
  bridge({ getNativeVersionCode: () => '400', getNativeVersionName: () => ' 2.1.0 ' })
  const mode = await openPage()
  expect([mode.getClientVersionCode(), mode.getClientVersionName()]).toEqual([400, 'v2.1.0'])
  // The shell now reports nothing, so both values come from storage; 400 is not below the build's
  // own code and therefore stands.
  bridge({})
  expect([mode.getClientVersionCode(), mode.getClientVersionName()]).toEqual([400, 'v2.1.0'])
})

test('an older remembered version gives way to the one of this build', async () => {
  localStorage.setItem('cq_client_version_code', '300')
  localStorage.setItem('cq_client_version_name', 'v1.9')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // A number has no trim, so reading this name throws just as the broken code does.
  bridge({ getNativeVersionCode: broken, getNativeVersionName: () => 210 as unknown as string })
  const mode = await openPage()
  // The name is asked first, while the stored code is still 300: that alone makes the stored
  // 'v1.9' count for nothing.
  expect([mode.getClientVersionName(), mode.getClientVersionCode()]).toEqual(['v2.0.136', 351])
})
