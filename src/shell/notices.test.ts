import { beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, later, signInHere, until } from '@/link/test-household'
import { createDisposables } from '@/platform/disposables'
import { checkActiveNotifications, followNotices } from './notices'

const ACTIVE = 'GET /api/notifications/active'
const notice = (title: string, day: number) => ({ id: `id-${day}`, title, sent_at: `2026-05-0${day}` })

let raised: string[][]

beforeEach(async () => {
  raised = []
  window.AndroidBridge = { showPushNotification: (...parts) => raised.push(parts) }
  emptyDevice()
  await signInHere()
  return () => delete window.AndroidBridge
})

test('the phone gets one notice at a time, the newest first, and each once', async () => {
  const news = { ...notice('新功能', 2), content: '来看看', action_url: 'coinquill://record' }
  answerRequests({ [ACTIVE]: [notice('', 1), news] })
  for (let check = 0; check < 3; check++) await checkActiveNotifications()
  expect(raised).toEqual([
    ['新功能', '来看看', 'coinquill://record'],
    ['禾禾记账通知', '', ''],
  ])
  await signInHere({ userId: 'user-2', token: 'token-2' })
  await checkActiveNotifications()
  expect(raised).toHaveLength(2)
})

test('a notice that comes after its reader has left is not shown to the next one', async () => {
  const answer = later<object>()
  answerRequests({ [ACTIVE]: () => answer.promise })
  const checking = checkActiveNotifications()
  await signInHere({ userId: 'user-2', token: 'token-2' })
  answer.settle([notice('for user 1', 1)])
  await checking
  expect(raised).toEqual([])
})

test('nobody asks for notices while nobody looks', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const sent = answerRequests({ [ACTIVE]: [] })
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  const scope = createDisposables()
  followNotices(scope)
  vi.advanceTimersByTime(60_000)
  expect(sent).toHaveLength(0)

  visibility.mockReturnValue('visible')
  document.dispatchEvent(new Event('visibilitychange'))
  await until(() => sent.length === 1)
  vi.advanceTimersByTime(20_000)
  await until(() => sent.length === 2)
  scope.dispose()
  vi.advanceTimersByTime(60_000)
  expect(sent).toHaveLength(2)
  vi.useRealTimers()
  visibility.mockRestore()
})
