/*
 * Checks what version a page shows and whether it offers an update, in a browser, on a phone and
 * on the desktop. Each case first sets up the surroundings, then loads the module afresh and
 * answers its one request to the server. Both the resulting state and the query that was sent are
 * compared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, later, refusal } from '@/link/test-household'
import type { AndroidBridge } from '@/platform/bridges'

const CHECK = 'GET /api/system/version/check'
const none = { has_update: false, latest_version: null }
const newer = {
  has_update: true,
  latest_version: { version_code: 360, version_name: '2.1.0', download_url: '/download/hehe.apk' },
}
const PHONE: AndroidBridge = {
  getDevicePlatform: () => 'android',
  getNativeVersionCode: () => 355,
  getNativeVersionName: () => '2.0.140',
}

beforeEach(() => {
  localStorage.clear()
  // A failed check is reported with a warning, which would clutter the output.
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  vi.unstubAllGlobals()
  // The bridge is assigned straight to window, so unstubAllGlobals does not take it away.
  delete window.AndroidBridge
})

/** Where the page runs, and what it asks the server there. */
const MODES = {
  browser: { prepare: () => {}, asks: { current_code: '0', platform: 'all' } },
  phone: {
    prepare: () => (window.AndroidBridge = PHONE),
    asks: { current_code: '355', platform: 'android' },
  },
  desktop: {
    prepare: () => vi.stubGlobal('navigator', { userAgent: 'HeheDesktop' }),
    asks: { current_code: '351', platform: 'windows' },
  },
}

/** Opens the page anew. */
async function openPage() {
  // The module keeps its state in a variable of its own, and only a fresh import starts without
  // it. localStorage outlives this, as it does when a page is loaded again.
  vi.resetModules()
  const { useAppVersion } = await import('./app-version')
  const { syncAppVersion, clientVersionName, clientVersionCode, hasUpdate, latestVersion } = useAppVersion()
  const own = () => [clientVersionName.value, clientVersionCode.value]
  // Gives false without an update, otherwise the code of the release on offer.
  const offered = () => hasUpdate.value && latestVersion.value?.version_code
  return { syncAppVersion, own, offered }
}

// The columns are the mode, the situation for the title, the server's answer, the version name
// shown and the update offered. A browser takes over the name of the release and is offered
// nothing; the others keep their own name.
test.each([
  ['browser', 'there is no release', none, 'v2.0.136', false],
  ['browser', 'there is a newer release', newer, 'v2.1.0', false],
  ['phone', 'there is a newer release', newer, 'v2.0.140', 360],
  ['phone', 'its own is the newest', { ...newer, has_update: false }, 'v2.0.140', false],
  ['phone', 'the newer release is not named', { ...none, has_update: true }, 'v2.0.140', false],
  ['phone', 'the server is away', refusal(503), 'v2.0.140', false],
  ['desktop', 'there is a newer release', newer, 'v2.0.136', 360],
] as const)('on a %s, when %s', async (mode, _, answer, name, update) => {
  // Must come before openPage, because the state reads the client's name and code as it is
  // created.
  MODES[mode].prepare()
  const sent = answerRequests({ [CHECK]: answer })
  const { syncAppVersion, own, offered } = await openPage()
  await syncAppVersion()
  expect([own()[0], offered()]).toEqual([name, update])
  expect(sent.map(({ query }) => query)).toEqual([MODES[mode].asks])
})

test('a page from the web keeps the version that it learned, and checks once at a time', async () => {
  // The answer is held back until both checks have started, so the second one meets the first
  // still running.
  const answer = later<object>()
  const sent = answerRequests({ [CHECK]: () => answer.promise })
  const { syncAppVersion } = await openPage()
  const checks = [syncAppVersion(), syncAppVersion()]
  answer.settle(newer)
  await Promise.all(checks)
  expect(sent).toHaveLength(1)
  // The second page has made no check: it knows the version from what the first one stored.
  expect((await openPage()).own()).toEqual(['v2.1.0', 360])
})
