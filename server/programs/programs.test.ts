import { expect, test } from 'vitest'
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
