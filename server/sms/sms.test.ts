import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SmsGatewayConfig } from '@/protocol/console/sms'
import { openDatabase } from '../database/database'
import { unseal } from '../database/sealed'
import { openConsole } from '../testing/console'
import { startFakeService } from '../testing/fake-service'
import { startHousehold } from '../testing/household'
import { SMS_BY_MOCK } from '../testing/what-operators-ask'
import { saveGateway } from './gateway'

const output = vi.spyOn(process.stdout, 'write').mockReturnValue(true)
vi.spyOn(console, 'warn').mockReturnValue()

const household = await startHousehold()
const sms = await startFakeService()
const database = openDatabase(household.dataFolder)
afterAll(() => {
  database.close()
  sms.stop()
})

const BY_WEBHOOK: SmsGatewayConfig = { ...SMS_BY_MOCK, provider: 'webhook', webhook_url: sms.url }

beforeEach(() => {
  sms.behave(200)
  saveGateway(database, BY_WEBHOOK)
  database.run('DELETE FROM sms_codes')
  database.run('DELETE FROM password_trials')
})

afterEach(() => vi.useRealTimers())

const ask = (name: string, body: object, headers = {}) =>
  household.call('POST', `/api/auth/${name}`, body, headers)
const sendCode = (phone: string, network = `10.0.0.${Number(phone.slice(-3))}`) =>
  ask('send-code', { phone }, { 'x-forwarded-for': network })
const loginBy = async (phone: string, code: string) => (await ask('login-code', { phone, code })).status
const lastCode = () => sms.requests.at(-1)!.body.code
const wrong = () => (lastCode() === '111111' ? '222222' : '111111')
const pass = (seconds: number) => vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + seconds * 1000 })

test('once codes are on, registration takes the one that came to the phone', async () => {
  expect((await household.call('GET', '/api/auth/config')).body.data.sms_enabled).toBe(true)
  const phone = '15900000001'
  const register = async (code?: string) =>
    (await ask('register', { phone, password: 'right horse', code })).status
  expect(await register()).toBe(400)
  expect((await sendCode(phone)).body).toEqual({})
  expect(sms.requests.at(-1)?.body).toEqual({
    phone,
    code: expect.stringMatching(/^\d{6}$/),
    template_type: 'register',
    timestamp: expect.any(Number),
  })
  expect(await register(wrong())).toBe(400)
  expect(await register(lastCode())).toBe(200)
})

test('a code opens an account for an unknown number, and later the same one, but no password does', async () => {
  const phone = '15900000002'
  await sendCode(phone)
  const { body } = await ask('login-code', { phone, code: lastCode() })
  const books = await household.call('GET', '/api/books', undefined, {
    authorization: `Bearer ${body.token}`,
  })
  expect(books.body).toHaveLength(1)
  expect((await ask('login', { username: phone, password: '' })).status).toBe(400)
  const question = await ask(
    'verify-password',
    { password: 'perhaps' },
    { authorization: `Bearer ${body.token}` },
  )
  expect(question).toMatchObject({ status: 400, body: { detail: expect.stringContaining('还没有登录密码') } })

  pass(60)
  await sendCode(phone)
  expect(sms.requests.at(-1)!.body.template_type).toBe('login')
  expect((await ask('login-code', { phone, code: lastCode() })).body.user.id).toBe(body.user.id)
})

test('whoever hears first that the ledger of their device was lost may go on with the same code', async () => {
  const phone = '15900000011'
  await sendCode(phone)
  const held = { user_id: 'lost', books: [] }
  expect((await ask('login-code', { phone, code: lastCode(), held })).status).toBe(409)
  expect(await loginBy(phone, lastCode())).toBe(200)
})

test('a code is good once, for a while, for five tries, and until the next one', async () => {
  const phone = '15900000003'
  await sendCode(phone)
  expect(await loginBy('15900000004', lastCode())).toBe(400)
  expect(await loginBy(phone, lastCode())).toBe(200)
  expect(await loginBy(phone, lastCode())).toBe(400)

  pass(60)
  await sendCode(phone)
  for (let tries = 0; tries < 5; tries++) expect(await loginBy(phone, wrong())).toBe(400)
  expect(await loginBy(phone, lastCode())).toBe(400)

  pass(60)
  await sendCode(phone)
  const former = lastCode()
  pass(60)
  await sendCode(phone)
  if (former !== lastCode()) expect(await loginBy(phone, former)).toBe(400)
  pass(BY_WEBHOOK.expire_seconds)
  expect(await loginBy(phone, lastCode())).toBe(400)
})

test('whoever tries one code after the other has to wait, and can not end those of others for ever', async () => {
  const phone = '15900000010'
  const guess = () =>
    ask('login-code', { phone, code: 'a guess' }, { 'x-forwarded-for': '10.1.0.3' }).then(
      ({ status }) => status,
    )
  const statuses: number[] = []
  for (let tries = 0; tries < 21; tries++) statuses.push(await guess())
  expect(statuses).toEqual([...Array(20).fill(400), 429])
  await sendCode(phone)
  for (let tries = 0; tries < 5; tries++) expect(await guess()).toBe(429)
  expect(await loginBy(phone, lastCode())).toBe(200)
})

test('a number gets one message a minute, and all strangers twenty an hour, which keeps no code from the family', async () => {
  const phones = Array.from({ length: 22 }, (_, place) => String(15900000100 + place))
  const together = await Promise.all([phones[0]!, phones[0]!].map((phone) => sendCode(phone)))
  expect(together.map(({ status }) => status).sort()).toEqual([200, 429])
  expect(await loginBy(phones[0]!, lastCode())).toBe(200)
  const statuses: number[] = []
  for (const phone of phones.slice(1)) statuses.push((await sendCode(phone)).status)
  expect(statuses).toEqual([...Array(20).fill(200), 429])
  pass(60)
  expect((await sendCode(phones[0]!)).status).toBe(200)
  pass(3600)
  expect((await sendCode(phones[21]!)).status).toBe(200)
})

test('whoever asks for one number after the other has to wait, whether it has an account or not', async () => {
  const statuses: number[] = []
  for (let place = 0; place < 7; place++) {
    statuses.push((await sendCode(String(15900000200 + place), '10.1.0.1')).status)
  }
  expect(statuses).toEqual([...Array(5).fill(200), 429, 429])
  expect((await sendCode('15900000205', '10.1.0.2')).status).toBe(200)
})

test('operators and the banned do not come in by a code, nor strangers where nobody may register', async () => {
  const [banned, operator, stranger] = ['15900000005', '15900000006', '15900000007']
  for (const phone of [banned, operator]) await ask('register', { phone, password: 'right horse' })
  for (const phone of [banned, operator]) {
    await sendCode(phone)
    expect(await loginBy(phone, lastCode())).toBe(200)
  }
  database.run('UPDATE users SET status = 0 WHERE phone = ?', banned)
  database.run(`UPDATE users SET role = 'admin' WHERE phone = ?`, operator)
  pass(60)
  for (const phone of [banned, operator]) {
    await sendCode(phone)
    expect(await loginBy(phone, lastCode())).toBe(403)
  }

  await household.restart(undefined, { takesNewcomers: false })
  const before = sms.requests.length
  expect((await sendCode(stranger)).status).toBe(403)
  expect(sms.requests).toHaveLength(before)
  await household.restart()
})

test.each([
  [500, '它答复 HTTP 500'],
  [302, '它答复 HTTP 302'],
  ['stalls', '5 秒内没有答复'],
  ['hangs up', '连不上推送地址'],
  ['babbles', '连不上推送地址'],
] as const)(
  'of a service that answers with %s, operators read what is wrong, and others that nothing came',
  async (manner, reason) => {
    const timeout = AbortSignal.timeout.bind(AbortSignal)
    const patience = vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => timeout(100))
    const console = await openConsole(household, `lin-${manner}`.replace(' ', ''))
    await console.unlock()
    sms.behave(manner)
    const tested = await console.post('/api/admin/sms/test', { phone: '13800000001' })
    expect(tested).toMatchObject({ status: 424, body: { detail: expect.stringContaining(reason) } })
    // What it was given may still reach the phone.
    expect(await loginBy('13800000001', lastCode())).toBe(400)

    const phone = '15900000008'
    expect((await sendCode(phone)).body.detail).toMatch(/^短信没有发出去/)
    expect((await sendCode(phone)).status).toBe(429)
    expect(await loginBy(phone, lastCode())).toBe(200)
    patience.mockRestore()
  },
)

test('codes can be switched on only where they can be sent, and a secret that is not typed anew stays', async () => {
  const lin = await openConsole(household)
  const save = (change: object) => lin.post('/api/admin/sms/config', { ...BY_WEBHOOK, ...change })
  const read = async () => (await lin.get('/api/admin/sms/config')).body.data
  expect((await save({})).status).toBe(423)
  await lin.unlock()

  for (const change of [
    { provider: 'aliyun' },
    { provider: 'tencent' },
    { webhook_url: '' },
    { webhook_url: 'ftp://192.168.1.20/sms' },
    { webhook_url: 'http://lin:secret@192.168.1.20/sms' },
    { expire_seconds: 59 },
    { expire_seconds: '' },
  ]) {
    expect(await save(change)).toMatchObject({
      status: 422,
      body: { detail: expect.stringMatching(/[\u4e00-\u9fff]/) },
    })
  }
  expect(await read()).toEqual(BY_WEBHOOK)

  const cloud = { enabled: false, provider: 'aliyun', access_key_id: 'ours' }
  expect((await save({ ...cloud, access_key_secret: 'noodles' })).status).toBe(200)
  const { access_key_secret: masked, ...told } = await read()
  expect(told).toMatchObject(cloud)
  expect(masked).toMatch(/^\*+$/)
  for (const access_key_secret of ['', masked]) await save({ ...cloud, access_key_secret })
  const { secret } = database.get<{ secret: Buffer }>('SELECT secret FROM sms_gateway')!
  expect(unseal(database, secret).toString()).toBe('noodles')
  expect((await sendCode('15900000009')).status).toBe(400)
  expect((await lin.post('/api/admin/sms/test', { phone: '13800000001' })).status).toBe(422)
})

test('the key in an address is told to the unlocked only, and outlives a form that was filled before', async () => {
  const webhook_url = `${sms.url}?key=noodles`
  saveGateway(database, { ...BY_WEBHOOK, webhook_url })
  const lin = await openConsole(household, 'lin-address')
  const read = async () => (await lin.get('/api/admin/sms/config')).body.data
  const masked = await read()
  expect(masked.webhook_url).toBe(`${new URL(sms.url).origin}/····`)

  await lin.unlock()
  expect((await lin.post('/api/admin/sms/config', { ...masked, expire_seconds: 600 })).status).toBe(200)
  expect(await read()).toMatchObject({ webhook_url, expire_seconds: 600 })
  const changed = { ...masked, webhook_url: `${masked.webhook_url}/send` }
  expect((await lin.post('/api/admin/sms/config', changed)).status).toBe(422)
  expect((await read()).webhook_url).toBe(webhook_url)
})

test('without a way to send, a code is printed where the server runs', async () => {
  saveGateway(database, SMS_BY_MOCK)
  output.mockClear()
  await sendCode('15900000010')
  const [, code] = /15900000010 的验证码是 (\d{6})/.exec(output.mock.calls.join())!
  expect(await loginBy('15900000010', code!)).toBe(200)
})
