/*
 * Runs the check-in against prepared server answers and looks at what the person gets to see: a
 * dialog, a toast or the changed streak. Each test opens its own effect scope on an emptied,
 * signed-in device. The dialog is shared by all tests, so it is closed after each one.
 */
import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, refusal, signInHere } from '@/link/test-household'
import { listen } from '@/platform/events'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { toast } from '@/ui/dialogs/toast'
import { useCheckIn } from './use-check-in'

const CENTER = 'GET /api/points/center'
const SIGN_IN = 'POST /api/points/sign-in'

const center = (has_punched_today: boolean, continuous_punch_days = 2) => ({
  data: { points: 11, has_punched_today, continuous_punch_days },
})

const WORDS = {
  doneBefore: (days: number) => `已连续打卡 ${days} 天`,
  loginEnded: '登录状态已失效',
  failed: '打卡失败',
}

/**
 * Stands in for a component: stopping it runs the onScopeDispose of useCheckIn, which takes its
 * listeners off document and window.
 */
let scope = effectScope()
let stopListening = () => {}
afterEach(() => {
  scope.stop()
  stopListening()
  cancelDialog()
})
beforeEach(async () => {
  scope = effectScope()
  emptyDevice()
  await signInHere()
})

function openTab(answers: Record<string, unknown>) {
  const sent = answerRequests(answers)
  const openLogin = vi.fn()
  stopListening = listen('auth:reauthenticate', openLogin)
  return { sent, openLogin, ...scope.run(() => useCheckIn(WORDS))! }
}

/**
 * fetch rejects with a TypeError when no answer comes at all.
 */
const brokenLine = () => {
  throw new TypeError('Failed to fetch')
}

test.each([
  [
    'a login that the server ended',
    refusal(401, { detail: '登录已失效，请重新登录' }),
    '登录失效',
    '登录状态已失效',
  ],
  ['a broken line', brokenLine, '网络提示', '网络连接不稳定，请联网后重试打卡'],
  [
    'a check-in elsewhere',
    refusal(409, { detail: '今天已打卡，明天再来吧' }),
    '提示',
    '今天已打卡，明天再来吧',
  ],
  ['another refusal', refusal(400, { detail: '积分中心维护中' }), '提示', '积分中心维护中'],
  ['a refusal without words', refusal(400), '提示', '签到失败'],
])('after %s', async (what, reply, title, message) => {
  const { openLogin, checkIn, center: shown } = openTab({ [SIGN_IN]: reply })
  await checkIn()
  expect(globalDialog).toMatchObject({ visible: true, title, message: expect.stringContaining(message) })
  // Of these failures only the ended login may ask for a new one.
  expect(openLogin).toHaveBeenCalledTimes(title === '登录失效' ? 1 : 0)
  expect(shown.value.has_punched_today).toBe(what === 'a check-in elsewhere')
})

test('a check-in counts at once, and is not asked for again on that day', async () => {
  let isDone = false
  const {
    sent,
    checkIn,
    center: shown,
  } = openTab({
    // The answer follows isDone, so the reload after points:changed finds the streak grown from 2
    // to 3.
    [CENTER]: () => center(isDone, isDone ? 3 : 2),
    [SIGN_IN]: () => {
      isDone = true
      return { message: '获得 6 积分' }
    },
  })
  // Both calls read the center before the server has answered, so has_punched_today cannot hold
  // the second one back. The count of POST requests below shows that it was held back all the
  // same.
  await Promise.all([checkIn(), checkIn()])
  expect(toast.message).toBe('获得 6 积分')
  await expect.poll(() => shown.value).toMatchObject({ has_punched_today: true, continuous_punch_days: 3 })
  await checkIn()
  expect(toast.message).toContain('已连续打卡 3 天')
  expect(sent.filter(({ method }) => method === 'POST')).toHaveLength(1)

  // Only Date is faked, so that promises and timers run on. The focus event makes useCheckIn read
  // the date again, and yesterday's check-in no longer counts.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 24 * 3600_000 })
  window.dispatchEvent(new Event('focus'))
  expect(shown.value.has_punched_today).toBe(false)
  vi.useRealTimers()
})
