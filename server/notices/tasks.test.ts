import { expect, test, vi } from 'vitest'
import { DAY_MS } from '@/ledger/dates'
import type { MessagesPage, NewMessage } from '@/protocol/console/messages'
import type { AppNotification } from '@/protocol/notices'
import { openConsole } from '../testing/console'
import { startHousehold, type Person } from '../testing/household'

vi.spyOn(process.stdout, 'write').mockReturnValue(true)

const ROOT = '/api/admin/push-notifications'
const daysFromNow = (days: number) => new Date(Date.now() + days * DAY_MS).toISOString()

vi.useFakeTimers({ toFake: ['Date'] })

const household = await startHousehold()
const [mother, child] = [await household.register(), await household.register()]
let operator = await openConsole(household)

/** Nobody is let into the console for as long as that: the operator comes back by the link. */
async function wait(days: number) {
  vi.setSystemTime(daysFromNow(days))
  operator = await openConsole(household)
}

const message = (fields: Partial<NewMessage> = {}): NewMessage => ({
  title: '一月过半',
  content: '来看看账单',
  category: 'PROMOTION',
  target_type: 'ALL',
  scheduled_at: null,
  reward_type: 'NONE',
  reward_points: 0,
  reward_ai_points: 0,
  reward_expire_days: 7,
  ...fields,
})

const list = async (query = ''): Promise<MessagesPage> => (await operator.get(ROOT + query)).body
const titlesOf = async (query: string) => (await list(query)).items.map(({ title }) => title)
const noticesOf = async ({ get }: Person): Promise<AppNotification[]> =>
  (await get('/api/notifications/active')).body
const forget = (id: string) => household.call('DELETE', `${ROOT}/${id}`, undefined, operator.headers)

test('a message goes out when somebody asks after its time, and its gift keeps its days', async () => {
  const gift = { reward_type: 'POINTS', reward_points: 100 } as const
  const reply = await operator.post(ROOT, message({ title: '明天', scheduled_at: daysFromNow(1), ...gift }))
  expect(reply.body).toEqual({ message: '已加入定时队列，到时自动发送' })
  expect((await noticesOf(mother)).map(({ title }) => title)).not.toContain('明天')

  // The server was off over the weekend.
  await wait(3)
  const [notice] = await noticesOf(mother)
  expect(notice).toMatchObject({ title: '明天', reward: { points: 100, expire_at: daysFromNow(7) } })
  const { items, stats } = await list('?search=明天')
  expect(items).toMatchObject([{ status: 'SENT', sent_count: 3 }])
  expect(stats).toMatchObject({ pending_count: 0, total_reached: 3 })
  expect((await operator.post(`${ROOT}/${items[0]!.id}/cancel`)).status).toBe(409)
})

test('a cancelled message never arrives, one sent again has a gift of its own, a deleted one is gone', async () => {
  const gift = { reward_type: 'COMBO', reward_points: 5, reward_ai_points: 7 } as const
  await operator.post(ROOT, message({ title: '取消', scheduled_at: daysFromNow(0.5), ...gift }))
  const [task] = (await list('?status=PENDING')).items
  expect((await operator.post(`${ROOT}/${task!.id}/cancel`)).status).toBe(200)
  await wait(1)
  expect((await noticesOf(child)).map(({ title }) => title)).not.toContain('取消')

  for (let time = 0; time < 2; time++) await operator.post(`${ROOT}/${task!.id}/resend`)
  const sent = (await noticesOf(child)).filter(({ title }) => title === '取消')
  for (const { id } of sent) {
    expect((await child.post(`/api/notifications/${id}/claim`)).body.message).toBe('已领取 5 积分、7 算力')
  }
  expect(sent).toHaveLength(2)

  for (const { id } of sent) await forget(id)
  expect((await noticesOf(child)).map(({ title }) => title)).not.toContain('取消')
  expect((await forget(sent[0]!.id)).status).toBe(404)
})

test('a message whose answer was lost is sent once', async () => {
  const headers = { ...operator.headers, 'idempotency-key': 'one' }
  for (let time = 0; time < 2; time++) {
    await household.call('POST', ROOT, message({ title: '一次' }), headers)
  }
  expect(await titlesOf('?search=一次')).toEqual(['一次'])
})

test.each<[string, Partial<NewMessage>]>([
  ['to nobody we know', { target_type: 'USER', target_user_phone: '13900000000' }],
  ['to nobody at all', { target_type: 'USER' }],
  ['without a text', { content: ' ' }],
  ['for a day that is none', { scheduled_at: 'tomorrow' }],
  ['with too much', { reward_type: 'POINTS', reward_points: 10_001 }],
  ['with half a point', { reward_type: 'POINTS', reward_points: 0.5 }],
  ['with points to take', { reward_type: 'POINTS', reward_points: -5 }],
  ['with an empty gift', { reward_type: 'COMBO', reward_points: 5 }],
  ['with a gift for a day and for ever', { reward_expire_days: 0 }],
  ['with a gift for a season', { reward_expire_days: 91 }],
])('no message goes out %s', async (_, fields) => {
  const { total } = await list()
  expect((await operator.post(ROOT, message(fields))).status).toBe(422)
  expect((await list()).total).toBe(total)
})

test('the list shows what was looked for, and the last page where there is no further one', async () => {
  const { phone: target_user_phone } = mother
  // As it stands in the contacts of a phone.
  const inGroups = target_user_phone.replace(/^(...)(....)/, '$1 $2 ')
  await operator.post(ROOT, message({ title: '给妈妈', target_type: 'USER', target_user_phone: inGroups }))
  expect(await titlesOf('?target_type=USER')).toEqual(['给妈妈'])
  expect(await titlesOf('?target_type=ALL')).not.toContain('给妈妈')
  expect(await titlesOf(`?search=${target_user_phone}`)).toEqual(['给妈妈'])
  expect(await titlesOf(`?search=${inGroups}`)).toEqual(['给妈妈'])
  // While the number is masked, its parts find nothing.
  expect(await titlesOf(`?search=${target_user_phone.slice(3)}`)).toEqual([])
  const { total } = await list()
  expect(await list(`?size=1&page=${total + 1}`)).toMatchObject({ page: total, items: [{}] })
})

async function upload(start: string, size = 0) {
  const body = new FormData()
  body.set('file', new Blob([Buffer.from(start, 'hex'), Buffer.alloc(size)]), 'cover.png')
  const { cookie, authorization } = operator.headers as Record<string, string>
  const address = `${household.address()}${ROOT}/upload-image`
  return fetch(address, { method: 'POST', headers: { cookie: cookie!, authorization: authorization! }, body })
}

test('a picture is served to whoever knows its name, and nothing in it runs', async () => {
  const { url } = await (await upload('ffd8ff')).json()
  const shown = await household.call('GET', url)
  expect(url).toMatch(/^\/api\/notifications\/images\/[\w-]{36}\.jpeg$/)
  expect(Object.fromEntries(shown.headers)).toMatchObject({
    'content-type': 'image/jpeg',
    'content-security-policy': "default-src 'none'; sandbox",
    'x-content-type-options': 'nosniff',
  })
})

test.each([
  ['a page', '3c68746d6c3e', 0, 422],
  ['a moving picture', '474946383961', 0, 422],
  ['nothing', '', 0, 422],
  ['more than 5 MiB', '89504e470d0a1a0a', 5 * 2 ** 20, 413],
])('%s is no picture for a message', async (_, start, size, status) => {
  expect((await upload(start, size)).status).toBe(status)
})
