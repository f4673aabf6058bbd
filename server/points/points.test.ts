import { afterAll, afterEach, expect, test, vi } from 'vitest'
import { addDays } from '@/ledger/dates'
import { openDatabase } from '../database/database'
import { bookPoints } from '../people/points'
import { openDevice } from '../testing/device'
import { startHousehold, type Person } from '../testing/household'

const household = await startHousehold()
const database = openDatabase(household.dataFolder)
afterAll(() => database.close())

afterEach(() => void vi.useRealTimers())

const setClock = (time: string) => vi.useFakeTimers({ toFake: ['Date'], now: new Date(time) })
const setDay = (day: string) => setClock(`${day}T12:00+08:00`)

const centerOf = async (person: Person) => (await person.get('/api/points/center')).body.data
const listOf = async (person: Person) => (await person.get('/api/points/transactions')).body.data
const makeUp = (person: Person, date: string, use_card = false) =>
  person.post('/api/points/retroactive-punch', { date, use_card })
const exchange = (person: Person, item_id: string, headers = {}) =>
  person.post('/api/points/exchange', { item_id }, headers)

const entry = (description: string, change_amount: number, created_at: string) => ({
  id: expect.any(Number),
  description,
  created_at,
  change_amount,
})

const give = ({ user }: Person, points: number) =>
  bookPoints(database, user.id, { points, reason: '从前的积分' })
const addCheckIn = ({ user }: Person, day: string) =>
  database.run('INSERT INTO check_ins VALUES (?, ?)', user.id, day)

test.each([
  ['five days in a row', ['01', '02', '03', '04', '05'], [5, 10, 16, 23, 30], 5],
  ['a missed day', ['01', '02', '03', '05', '06'], [5, 10, 16, 21, 26], 2],
])('points and streak over %s', async (_, days, balances, streak) => {
  const lin = await household.register()
  const seen: number[] = []
  for (const day of days) {
    setDay(`2026-05-${day}`)
    expect((await centerOf(lin)).has_punched_today).toBe(false)
    expect((await lin.post('/api/points/sign-in')).status).toBe(200)
    seen.push((await centerOf(lin)).points)
  }
  expect(seen).toEqual(balances)
  expect(await centerOf(lin)).toMatchObject({ has_punched_today: true, continuous_punch_days: streak })
  expect((await lin.get(`/api/user/profile-stats?book_id=${lin.bookId}`)).body).toMatchObject({
    punch_count: 5,
    streak_days: streak,
    continuous_punch_days: streak,
    has_punched_today: true,
  })

  setDay('2026-05-08')
  expect(await centerOf(lin)).toMatchObject({ has_punched_today: false, continuous_punch_days: 0 })
})

test('a day begins at midnight in UTC+8, and has one gift, also for two calls at once', async () => {
  const [lin, other] = [await household.register(), await household.register()]
  setClock('2026-05-01T23:59+08:00')
  const replies = await Promise.all([1, 2, 3].map(() => lin.post('/api/points/sign-in')))
  expect(replies.map(({ status }) => status).sort()).toEqual([200, 409, 409])
  expect(replies.find(({ status }) => status === 409)!.body.detail).toContain('已打卡')
  expect((await centerOf(lin)).points).toBe(5)
  expect((await other.post('/api/points/sign-in')).status).toBe(200)

  setClock('2026-05-02T00:00+08:00')
  expect((await lin.post('/api/points/sign-in')).status).toBe(200)
  expect(await centerOf(lin)).toMatchObject({ points: 10, continuous_punch_days: 2 })
})

test.each([
  ['××补××', 5, 7],
  ['补×', 2, 6],
  ['×○补×', 2, 6],
  ['××补', 3, 7],
  ['××补×○', 0, 5],
  ['补补○×', 1, 5],
])('after %s the streak is %i, and the next gift %i', async (days, streak, gift) => {
  const lin = await household.register()
  setClock('2026-06-01T00:30+08:00')
  give(lin, 400)
  const dated = [...days].map((mark, index) => ({ mark, day: addDays('2026-06-01', index - days.length) }))
  for (const { mark, day } of dated) if (mark === '×') addCheckIn(lin, day)
  for (const { mark, day } of dated) if (mark === '补') expect((await makeUp(lin, day)).status).toBe(200)
  expect((await centerOf(lin)).continuous_punch_days).toBe(streak)

  const { points } = await centerOf(lin)
  await lin.post('/api/points/sign-in')
  expect(await centerOf(lin)).toMatchObject({ points: points + gift, continuous_punch_days: streak + 1 })
})

test('a day is made up with a card or with points, and whatever is refused costs nothing', async () => {
  const lin = await household.register()
  setDay('2026-06-10')
  addCheckIn(lin, '2026-06-08')
  give(lin, 349)
  const state = async () => {
    const { data } = (await lin.get('/api/points/calendar?month=2026-06')).body
    return [(await centerOf(lin)).points, data.makeup_card_count, data.punched_dates.length]
  }
  const refused: [day: string, useCard: boolean, status: number][] = [
    ['2026-06-08', false, 409],
    ['2026-06-10', false, 409],
    ['2026-06-11', false, 409],
    ['2026-06-31', false, 422],
    ['2026-06-09', true, 409],
  ]
  for (const [day, useCard, status] of refused) expect((await makeUp(lin, day, useCard)).status).toBe(status)
  expect(await state()).toEqual([349, 0, 1])

  await exchange(lin, 'makeup_card')
  expect(await state()).toEqual([199, 1, 1])
  expect((await makeUp(lin, '2026-06-09', false)).body.detail).toContain('积分不足')
  expect((await makeUp(lin, '2026-06-09', true)).body.message).toContain('已连续打卡 2 天')
  expect(await state()).toEqual([199, 0, 2])
  expect((await lin.get('/api/points/calendar?month=2026-06')).body.data).toEqual({
    punched_dates: ['2026-06-08', '2026-06-09'],
    total_punched_in_month: 2,
    continuous_punch_days: 2,
    makeup_card_count: 0,
  })
})

test('a lost reply and a second press are one purchase', async () => {
  const lin = await household.register()
  give(lin, 500)
  const key = { 'idempotency-key': 'one press' }
  const replies = [await exchange(lin, 'makeup_card', key), await exchange(lin, 'makeup_card', key)]
  expect(replies[1]!.body).toEqual(replies[0]!.body)
  expect(await centerOf(lin)).toMatchObject({ points: 350, makeup_card_count: 1 })
})

test('the first expense or income of a day brings a point, from whichever device or program', async () => {
  const [lin, child] = [await household.register(), await household.register()]
  setDay('2026-06-10')
  const devices = [await openDevice(lin), await openDevice(lin)]
  const isDone = async () => (await centerOf(lin)).tasks[0].completed
  const push = (device = devices[0]!, record = device.record()) =>
    device.push(device.event('transaction', 'CREATE', record))

  await push(devices[0], devices[0]!.transfer())
  expect(await isDone()).toBe(false)
  await Promise.all(devices.map((device) => push(device)))
  expect(await isDone()).toBe(true)
  expect((await centerOf(lin)).points).toBe(1)
  expect((await centerOf(child)).points).toBe(0)

  setClock('2026-06-11T00:01+08:00')
  expect(await isDone()).toBe(false)
  await lin.post('/api/v1/quick-record', { text: '打车 23.5', book_id: lin.bookId })
  await push()
  expect(await isDone()).toBe(true)
  expect(await listOf(lin)).toEqual({
    total: 2,
    items: [
      entry('每日记录 1 笔收支', 1, '2026-06-11 00:01'),
      entry('每日记录 1 笔收支', 1, '2026-06-10 12:00'),
    ],
  })
})

test('the shelf has points for the assistant where a model would take them', async () => {
  const lin = await household.register()
  give(lin, 100)
  const offered = async () => (await centerOf(lin)).exchange_catalog.map(({ id }: { id: string }) => id)
  const aiPoints = async () => (await lin.get('/api/v1/ai/quota')).body.balance_points
  expect(await offered()).toEqual(['makeup_card'])
  expect((await exchange(lin, 'ai_points')).status).toBe(404)

  await household.restart(undefined, { model: { url: 'http://127.0.0.1:9', name: 'none' } })
  expect(await offered()).toEqual(['makeup_card', 'ai_points'])
  const before = await aiPoints()
  expect((await exchange(lin, 'ai_points')).status).toBe(200)
  expect((await exchange(lin, 'ai_points')).status).toBe(409)
  expect(await aiPoints()).toBe(before + 10_000)
  // Neither cards nor points for the assistant stand in the list.
  expect((await listOf(lin)).items.map((item: object) => Object.values(item)[3])).toEqual([-100, 100])
})
