import { expect, test } from 'vitest'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const person = await household.register()
const device = await openDevice(person)
const [food] = (await person.get(`/api/categories?book_id=${device.bookId}`)).body
const records = [
  { id: 'a', trans_date: '2026-05-01', notes: '早餐', category_id: food.id, category_name: '旧名' },
  { id: 'b', trans_date: '2026-05-01', trans_time: '12:00:00', notes: 'Noodles', tags: ['面馆', '外卖'] },
  { id: 'c', trans_date: '2026-05-31', type: 'INCOME' as const, notes: null },
  { id: 'd', trans_date: '2026-06-01', notes: '面馆' },
  { id: 'e', trans_date: '2026-06-02', notes: '早餐', is_initial: 1 as const },
  { id: 'f', trans_date: '2026-06-03', notes: '早餐' },
]
await device.push(...records.map((fields) => device.event('transaction', 'CREATE', device.record(fields))))
await device.push(device.event('transaction', 'DELETE', { id: 'f' }))

const month = (text: string) =>
  person.get(`/api/transactions/month?year_month=${text}&book_id=${device.bookId}`)

const report = async (query: string) =>
  (await person.get(`/api/analytics?book_id=${device.bookId}&${query}`)).body

const idsOf = (days: { items: { id: string }[] }[]) => days.flatMap(({ items }) => items.map(({ id }) => id))

test('a month brings its live records with their versions', async () => {
  const { body } = await month('2026-05')
  expect(idsOf(body.days)).toEqual(['c', 'b', 'a'])
  expect(body.days[1].items[0]).toMatchObject({ version: 1, amount: '12.50' })
  expect(idsOf((await month('2026-06')).body.days)).toEqual(['e', 'd'])
  expect((await month('2026')).status).toBe(422)
})

test.each([
  ['', ['d', 'c', 'b', 'a']],
  ['type=ALL&keyword=noodles', ['b']],
  ['keyword=餐饮', ['a']],
  ['keyword=面馆', ['d', 'b']],
  ['tag=面馆', ['b']],
  ['tag=面', []],
  ['type=INCOME', ['c']],
  ['start_date=2026-05-02&end_date=2026-06-01', ['d', 'c']],
])('a search for "%s" finds %j', async (filters, ids) => {
  const query = new URLSearchParams({ book_id: device.bookId, cursor_mode: 'true' })
  for (const [name, value] of new URLSearchParams(filters)) query.set(name, value)
  const { data } = (await person.get(`/api/transactions/search?${query}`)).body
  expect(idsOf(data.days)).toEqual(ids)
  expect([data.total_count, data.has_more, data.next_cursor]).toEqual([ids.length, false, null])
})

test('a search goes on where it stopped, though records come and go', async () => {
  const path = `/api/transactions/search?book_id=${device.bookId}&page_size=2`
  const first = (await person.get(path)).body.data
  expect(first).toMatchObject({
    total_count: 4,
    expense_count: 3,
    total_expense: 37.5,
    total_expense_decimal: '37.50',
    total_income_decimal: '12.50',
    currency: 'CNY',
    has_more: true,
  })
  await device.push(
    device.event('transaction', 'CREATE', device.record({ id: 'new', trans_date: '2026-07-01' })),
    device.event('transaction', 'DELETE', { id: 'd' }),
  )
  const second = (await person.get(`${path}&cursor=${first.next_cursor}`)).body.data
  expect([...idsOf(first.days), ...idsOf(second.days)]).toEqual(['d', 'c', 'b', 'a'])
  expect((await person.get(`${path}&type=OTHER`)).status).toBe(422)
  expect((await person.get(`${path}&cursor=x`)).status).toBe(400)
})

test('the days with records are counted for the profile', async () => {
  const { body } = await person.get(`/api/user/profile-stats?book_id=${device.bookId}`)
  expect(body).toMatchObject({
    punch_count: 0,
    has_punched_today: false,
    badge_stats: { max_streak_days: 1 },
  })
})

test('charts cover the period that was asked for', async () => {
  expect(await report('type=INCOME&period=month&target_date=2026-05-20')).toMatchObject({
    total_amount: 12.5,
    ranking: [{ category_name: '未分类', percentage: 100 }],
  })
  const open = await report('type=EXPENSE&period=custom&end_date=2026-05-31')
  expect([open.total_amount, open.trend[0].full_date, open.trend.length]).toEqual([25, '2026-05-01', 31])
  expect((await report('period=decade')).detail).toBe('统计周期无效')
})
