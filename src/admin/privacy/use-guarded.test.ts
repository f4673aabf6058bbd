/*
 * Checks that unmasked figures live no longer than the unlock. A small component shows one figure
 * through `useGuarded`, and a pretend server compares the token header with `rightToken`. The
 * tests then end the unlock by hand, by the clock, from the server's side, or while a request is
 * still under way.
 */
import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { getAdminPrivilegeToken } from '@/link/login/privileges'
import { ask } from '@/link/requests/ask'
import { answerRequests, emptyDevice, later, signInHere } from '@/link/test-household'
import { mountInConsole } from '../test-console'
import { useGuarded } from './use-guarded'
import { usePrivacy } from './use-privacy'

/**
 * In seconds, as `unlock` takes them: 900 is shown as 15:00.
 */
const QUARTER = 900

/** A page with one figure. The server masks it for whoever does not send the right token. */
let page: VueWrapper
let privacy: ReturnType<typeof usePrivacy>
/**
 * What the server accepts. Changing it leaves the token held in the browser as it was.
 */
let rightToken: string

const answer = (token: string | null) =>
  token === rightToken
    ? { data: { metrics: { is_masked: false, net_pool: 1234.5 } } }
    : { data: { metrics: { is_masked: true, net_pool: '¥ ····' } } }

beforeEach(async () => {
  // `setTimeout` is not in the list and keeps running in real time.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  emptyDevice()
  await signInHere()
  rightToken = 'right'
  answerRequests({
    'GET /api/admin/cockpit': ({ headers }: { headers: Headers }) =>
      answer(headers.get('X-Admin-Privilege-Token')),
    'POST /api/admin/auth/lock-privacy': { status: 'ok' },
  })
  page = mountInConsole(
    defineComponent(() => {
      privacy = usePrivacy()
      const { answer: told } = useGuarded(() =>
        ask('GET /api/admin/cockpit', { query: { time_range: 'all' } }, '获取中控大屏数据失败'),
      )
      return () => h('p', String(told.value?.data.metrics.net_pool ?? '正在读取…'))
    }),
  )
  await flushPromises()
})

afterEach(() => {
  page.unmount()
  vi.useRealTimers()
})

async function unlock() {
  privacy.unlock('right', QUARTER)
  await vi.waitFor(() => expect(page.text()).toBe('1234.5'))
}

test('clear figures come with the unlock, count down, and go with the lock', async () => {
  expect(page.text()).toBe('¥ ····')
  await unlock()
  expect(privacy.countdownStr.value).toBe('15:00')
  // 900 − 61 leaves 839 seconds, which is 13 minutes and 59 seconds.
  vi.advanceTimersByTime(61_000)
  expect(privacy.countdownStr.value).toBe('13:59')
  privacy.handleManualLock()
  await page.vm.$nextTick()
  // The old answer is dropped before the masked one arrives, so the placeholder shows in between.
  expect(page.text()).toBe('正在读取…')
  await vi.waitFor(() => expect(page.text()).toBe('¥ ····'))
})

test.each([
  ['the page has slept beyond its end', 16 * 60_000],
  ['the clock was set back', -60_000],
])('the figures are gone when %s', async (_, passed) => {
  await unlock()
  // Moves the clock without running the interval, as sleep does; the event below makes `look`
  // compare times. 16 minutes exceed the 15 unlocked, and −60 seconds put the clock behind the
  // last look.
  vi.setSystemTime(Date.now() + passed)
  document.dispatchEvent(new Event('visibilitychange'))
  expect(getAdminPrivilegeToken()).toBe('')
  await vi.waitFor(() => expect(page.text()).toBe('¥ ····'))
})

test('a server that has forgotten the unlock locks the page, too', async () => {
  await unlock()
  rightToken = 'none'
  // Makes the page ask again with the old token. The masked reply is what ends the unlock.
  window.dispatchEvent(new Event('online'))
  await vi.waitFor(() => expect(privacy.isPrivilegeUnlocked.value).toBe(false))
})

test('what was asked before the lock is not shown after it', async () => {
  await unlock()
  const late = later<unknown>()
  // A request with a token now hangs, while one without is answered masked at once.
  answerRequests({
    'GET /api/admin/cockpit': ({ headers }: { headers: Headers }) =>
      headers.has('X-Admin-Privilege-Token') ? late.promise : answer(null),
  })
  // Comes before the lock, so that this request still carries the token.
  window.dispatchEvent(new Event('online'))
  privacy.handleManualLock()
  await vi.waitFor(() => expect(page.text()).toBe('¥ ····'))
  // The clear figures arrive only now, and must not replace the masked ones.
  late.settle(answer('right'))
  await flushPromises()
  expect(page.text()).toBe('¥ ····')
})
