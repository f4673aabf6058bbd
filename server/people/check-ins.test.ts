import { afterEach, expect, test, vi } from 'vitest'
import { startHousehold } from '../testing/household'

const household = await startHousehold()

afterEach(() => void vi.useRealTimers())

const setClock = (time: string) => vi.useFakeTimers({ toFake: ['Date'], now: new Date(time) })

test.each([
  ['five days in a row', ['01', '02', '03', '04', '05'], [5, 10, 16, 23, 30], 5],
  ['a missed day', ['01', '02', '03', '05', '06'], [5, 10, 16, 21, 26], 2],
])('points and streak over %s', async (_, days, balances, streak) => {
  const lin = await household.register()
  const center = async () => (await lin.get('/api/points/center')).body.data
  const seen: number[] = []
  for (const day of days) {
    setClock(`2026-05-${day}T12:00+08:00`)
    expect((await center()).has_punched_today).toBe(false)
    expect((await lin.post('/api/points/sign-in')).status).toBe(200)
    seen.push((await center()).points)
  }
  expect(seen).toEqual(balances)
  expect(await center()).toMatchObject({ has_punched_today: true, continuous_punch_days: streak })
  expect((await lin.get(`/api/user/profile-stats?book_id=${lin.bookId}`)).body).toMatchObject({
    punch_count: 5,
    streak_days: streak,
    continuous_punch_days: streak,
    has_punched_today: true,
  })

  setClock('2026-05-08T12:00+08:00')
  expect(await center()).toMatchObject({ has_punched_today: false, continuous_punch_days: 0 })
})

test('a day begins at midnight in UTC+8, and has one gift, also for two calls at once', async () => {
  const [lin, other] = [await household.register(), await household.register()]
  setClock('2026-05-01T23:59+08:00')
  const replies = await Promise.all([1, 2, 3].map(() => lin.post('/api/points/sign-in')))
  expect(replies.map(({ status }) => status).sort()).toEqual([200, 409, 409])
  expect(replies.find(({ status }) => status === 409)!.body.detail).toContain('已打卡')
  expect((await lin.get('/api/points/center')).body.data.points).toBe(5)
  expect((await other.post('/api/points/sign-in')).status).toBe(200)

  setClock('2026-05-02T00:00+08:00')
  expect((await lin.post('/api/points/sign-in')).status).toBe(200)
  expect((await lin.get('/api/points/center')).body.data).toMatchObject({
    points: 10,
    continuous_punch_days: 2,
  })
})
