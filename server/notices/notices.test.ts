import Sqlite from 'better-sqlite3'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { AppNotification } from '@/protocol/notices'
import { startHousehold, type Person } from '../testing/household'

const household = await startHousehold()
const [mother, child] = [await household.register(), await household.register()]
const file = new Sqlite(join(household.dataFolder, 'ledger.db'))
afterAll(() => file.close())

const DAYS_AGO = (days: number) => new Date(Date.now() - days * 24 * 60 * 60_000).toISOString()

function send(id: string, columns: Record<string, string | number>) {
  const row = {
    id,
    title: id,
    content: '',
    category: 'PROMOTION',
    target_type: 'ALL',
    status: 'SENT',
    sent_at: DAYS_AGO(1),
    ...columns,
  }
  const names = Object.keys(row)
  file.prepare(`INSERT INTO notices (${names}) VALUES (${names.map((name) => `@${name}`)})`).run(row)
}

const listOf = async ({ get }: Person, query = ''): Promise<AppNotification[]> =>
  (await get(`/api/notifications/active${query}`)).body
const titles = async (person: Person, query?: string) =>
  (await listOf(person, query)).map(({ title }) => title)
const claim = ({ post }: Person) => post('/api/notifications/both kinds/claim')
const balance = ({ user }: Person, kind: string) =>
  file
    .prepare('SELECT total(amount) AS sum FROM point_entries WHERE user_id = ? AND kind = ?')
    .get(user.id, kind)

beforeAll(() => {
  send('for mother', { target_type: 'USER', target_user_phone: mother.phone, sent_at: DAYS_AGO(3) })
  send('both kinds', { reward_type: 'COMBO', reward_points: 5, reward_ai_points: 7, reward_expire_days: 3 })
  send('too late', { reward_type: 'POINTS', reward_points: 5, reward_expire_days: 1, sent_at: DAYS_AGO(2) })
  send('not yet', { status: 'PENDING', scheduled_at: '2100' })
})

test('everybody reads what is for all, newest first, and nobody what is for others', async () => {
  expect(await titles(mother)).toEqual(['欢迎使用禾禾记账', 'both kinds', 'too late', 'for mother'])
  expect(await titles(child)).toEqual(['欢迎使用禾禾记账', 'both kinds', 'too late'])
  expect(await titles(child, '?limit=1')).toEqual(['欢迎使用禾禾记账'])
  expect(await child.get('/api/notifications/active?limit=0')).toMatchObject({
    status: 422,
    body: { detail: '每次最多读取 100 条通知' },
  })
})

test('a gift is given once to each person, also when two requests come together', async () => {
  const replies = await Promise.all([claim(child), claim(child)])
  expect(replies.map(({ status }) => status).sort()).toEqual([200, 409])
  expect(balance(child, 'points')).toEqual({ sum: 5 })
  expect(balance(child, 'ai_points')).toEqual({ sum: 100_007 })
  expect((await claim(mother)).body).toEqual({ message: '已领取 5 积分、7 算力' })
  expect((await listOf(child))[1]).toMatchObject({
    category: 'ACTIVITY',
    reward: { points: 5, ai_points: 7, is_claimed: true, is_expired: false },
  })
})

test.each([
  ['too late', 409, '这份福利已过领取期限'],
  ['for mother', 404, '这条通知已不存在'],
  ['not yet', 404, '这条通知已不存在'],
])('a child can not claim what is %s', async (id, status, detail) => {
  expect(await child.post(`/api/notifications/${id}/claim`)).toMatchObject({ status, body: { detail } })
})

test('a notice without a gift has none', async () => {
  const reply = await mother.post('/api/notifications/for mother/claim')
  expect(reply).toMatchObject({ status: 409, body: { detail: '这条通知没有可领取的福利' } })
})
