import { expect, test } from 'vitest'
import { formatLocalDate } from '@/ledger/calendar'
import { dayName } from '@/ledger/date-names'
import { openConsole } from '../testing/console'
import { startHousehold } from '../testing/household'

const household = await startHousehold()

/** Someone whose phone has a shortcut with an access token. */
async function openShortcut() {
  const person = await household.register()
  const renew = async (): Promise<string> =>
    (await person.post('/api/v1/pat/generate', { name: '手机' })).body.token
  const token = await renew()
  const send = (text: string, sentWith = token) =>
    household.call('POST', '/api/v1/quick-record', { text }, { authorization: `Bearer ${sentWith}` })
  const records = async () =>
    (await person.get(`/api/transactions/search?book_id=${person.bookId}`)).body.data.total_count
  return { person, token, renew, send, records }
}

test('a sentence with a token stands in the book of its owner', async () => {
  const { person, token, send } = await openShortcut()
  const { status, body } = await send('中午在肯德基吃了 39.5 元用微信支付')
  expect(status).toBe(200)
  expect(body.data).toMatchObject({
    book_id: person.bookId,
    amount: 39.5,
    category_name: '餐饮',
    account_name: '微信',
  })

  const { body: found } = await person.get(`/api/transactions/search?book_id=${person.bookId}`)
  expect(found.data.days[0].items[0]).toMatchObject({ id: body.data.id, type: 'EXPENSE' })
  const { body: known } = await person.get('/api/v1/pat/token')
  expect(known).toEqual({
    has_token: true,
    token_prefix: token.slice(0, 11),
    used_today: 1,
    daily_quota: 200,
  })
})

test('the answer names the day that was booked, and says where it was not heard', async () => {
  const { send } = await openShortcut()
  const today = dayName(formatLocalDate())
  expect((await send('上周打车 20')).body.message).toBe(
    `已记入「我的账本」，${today}。没有听出是哪一天，请核对日期`,
  )
  expect((await send('打车 20')).body.message).toBe(`已记入「我的账本」，${today}`)
})

test.each([
  ['今天在家吃饭'],
  ['午饭 25，打车 18'],
  ['还信用卡 2000'],
  ['删除昨天打车 20'],
  ['把昨天打车改成 30'],
  [' '],
])('%s is not guessed at', async (text) => {
  const { send, records } = await openShortcut()
  const { status, body } = await send(text)
  expect(status).toBe(422)
  expect(body.detail).toMatch(/[\u4e00-\u9fff]/)
  expect(await records()).toBe(0)
})

test('a token opens nothing else, and ends with the next one or when it is taken back', async () => {
  const { person, token, renew, send } = await openShortcut()
  const headers = { authorization: `Bearer ${token}` }
  for (const path of ['/api/books', '/api/v1/pat/token']) {
    expect((await household.call('GET', path, undefined, headers)).status).toBe(401)
  }
  const next = await renew()
  expect((await send('午饭 25')).status).toBe(403)
  expect((await send('午饭 25', next)).status).toBe(200)
  await person.post('/api/v1/pat/revoke')
  expect((await send('午饭 25', next)).status).toBe(403)
  expect((await person.get('/api/v1/pat/token')).body).toMatchObject({ has_token: false, token_prefix: null })
})

test('two hundred records are enough for a day, also with a new token', async () => {
  const { renew, send, records } = await openShortcut()
  for (let count = 0; count < 200; count++) await send('午饭 25')
  expect((await send('午饭 25')).status).toBe(429)
  expect((await send('午饭 25', await renew())).status).toBe(429)
  expect(await records()).toBe(200)
})

test('an operator bans a token at once, and brings back none that its owner has taken back', async () => {
  const { person, token, renew, send } = await openShortcut()
  const lin = await openConsole(household)
  const list = async (query: string) => (await lin.get(`/api/admin/openapi/tokens?${query}`)).body
  const {
    items: [row],
  } = await list(`search=${token.slice(0, 11)}`)
  expect(row).toMatchObject({
    username: person.phone.replace(/^(...)..../, '$1****'),
    token_prefix: token.slice(0, 11),
    status: 1,
    use_count: 0,
  })
  const set = async (status: 0 | 1) =>
    (await lin.post(`/api/admin/openapi/tokens/${row.id}/status`, { status })).status
  const isShownToOwner = async () => (await person.get('/api/v1/pat/token')).body.has_token

  expect(await set(0)).toBe(200)
  expect((await send('午饭 25')).status).toBe(403)
  expect(await isShownToOwner()).toBe(false)
  expect((await list('status=0')).items).toContainEqual({ ...row, status: 0, can_restore: true })
  expect(await set(1)).toBe(200)
  expect((await send('午饭 25')).status).toBe(200)

  await set(0)
  const next = await renew()
  expect(await set(1)).toBe(409)
  expect((await send('午饭 25')).status).toBe(403)
  expect((await send('午饭 25', next)).status).toBe(200)
  expect((await list('status=0')).items).toContainEqual(
    expect.objectContaining({ id: row.id, status: 0, can_restore: false, use_count: 1 }),
  )
})

test('the token of somebody who is banned counts as banned, and can be restored with them alone', async () => {
  const { person, token } = await openShortcut()
  const lin = await openConsole(household)
  const ban = (status: 0 | 1) => lin.post(`/api/admin/users/${person.user.id}/status`, { status })
  const find = async () =>
    (await lin.get(`/api/admin/openapi/tokens?search=${token.slice(0, 11)}`)).body.items[0]
  await ban(0)
  expect(await find()).toMatchObject({ status: 0, can_restore: false })
  await ban(1)
  expect(await find()).toMatchObject({ status: 1 })
})

test('while locked, a search for access tokens does not find the rest of a number', async () => {
  const { person } = await openShortcut()
  const lin = await openConsole(household)
  const count = async (search: string) =>
    (await lin.get(`/api/admin/openapi/tokens?search=${search}`)).body.total
  expect(await count(person.phone)).toBe(1)
  expect(await count(person.phone.replace(/^(...)..../, '$19999'))).toBe(1)
  expect(await count(person.phone.slice(-5))).toBe(0)
  await lin.unlock()
  expect(await count(person.phone.slice(-5))).toBe(1)
})
