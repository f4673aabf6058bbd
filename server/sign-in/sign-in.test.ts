import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { DAY_MS } from '@/ledger/dates'
import { startHousehold } from '../testing/household'

const household = await startHousehold()

const login = (username: string, password: string) =>
  household.call('POST', '/api/auth/login', { username, password })

test('someone who registers is signed in, and can sign in again after a restart', async () => {
  const lin = await household.register('six by nine')
  expect((await lin.get('/api/auth/me')).body.user).toMatchObject({
    id: lin.user.id,
    username: lin.phone,
    phone: lin.phone,
    invite_code: expect.stringMatching(/^[A-Z2-9]{8}$/),
  })

  await household.restart()
  expect((await lin.get('/api/auth/me')).status).toBe(200)
  const again = await login(lin.phone, 'six by nine')
  expect(again.body).toEqual({ token: expect.any(String), user: lin.user })
  expect(again.body.token).not.toBe(lin.token)
})

test.each([
  [{ phone: '1380000', password: '123456' }, 422, '请输入正确的11位手机号码'],
  [{ phone: '13900000001', password: '12345' }, 422, '设置的登录密码至少需要 6 位字符'],
  [{ phone: '13900000001', password: '1234567 ' }, 422, '登录密码的首尾不能有空格'],
  [{ phone: '13900000001', password: '123456', invite_code: 'NOBODY' }, 422, '邀请码不存在，请核对或留空'],
  [
    { phone: '13900000001', password: '123456', invite_code: 'fam-8K9P2W' },
    422,
    expect.stringContaining('口令加入'),
  ],
  [{ phone: 13900000001, password: ['123456'] }, 422, '请输入正确的11位手机号码'],
])('registration of %j is refused', async (form, status, detail) => {
  expect(await household.call('POST', '/api/auth/register', form)).toMatchObject({ status, body: { detail } })
})

test('a phone number belongs to one account, also when two register at once', async () => {
  const form = { phone: '13900000002', password: '123456' }
  const replies = await Promise.all([1, 2, 3].map(() => household.call('POST', '/api/auth/register', form)))
  expect(replies.map(({ status }) => status).sort()).toEqual([200, 400, 400])
})

test('an invite code brings a friend in, and its owner sees one friend more', async () => {
  const host = await household.register()
  const invitation = async () => (await host.get('/api/auth/invite-info')).body
  const { invite_code } = (await host.get('/api/auth/me')).body.user
  expect(await invitation()).toEqual({ invite_code, invite_count: 0 })

  const form = { phone: '13900000003', password: '123456', invite_code: invite_code.toLowerCase() }
  expect((await household.call('POST', '/api/auth/register', form)).status).toBe(200)
  await household.restart(undefined, { publicUrl: 'https://hehe.example' })
  const share_url = `https://hehe.example/?invite=${invite_code}#/`
  expect(await invitation()).toEqual({ invite_code, invite_count: 1, share_url })
  await household.restart()
})

test('an unknown account and a wrong password can not be told apart', async () => {
  const lin = await household.register()
  const wrong = await login(lin.phone, 'guess')
  const unknown = await login('19999999999', 'guess')
  expect(wrong).toMatchObject({ status: 400, body: { detail: '账号不存在或密码错误' } })
  expect([unknown.status, unknown.body]).toEqual([wrong.status, wrong.body])
})

test('whoever guesses has to wait, whether the account exists or not', async () => {
  const guess = async (phone: string) => {
    const replies = await Promise.all(Array.from({ length: 6 }, () => login(phone, 'guess')))
    return replies.map(({ status }) => status).sort()
  }
  expect(await guess('18888888888')).toEqual([400, 400, 400, 400, 400, 429])
  const lin = await household.register('right one')
  expect(await guess(lin.phone)).toEqual([400, 400, 400, 400, 400, 429])
  expect((await login(lin.phone, 'right one')).body.detail).toMatch(/^密码尝试过于频繁，请 \d+ 秒后再试$/)
})

test('strangers who guess at an account keep nobody waiting who is signed in', async () => {
  const lin = await household.register('right one')
  const verify = async (password: string) =>
    (await lin.post('/api/auth/verify-password', { password })).status
  await Promise.all(Array.from({ length: 6 }, () => login(lin.phone, 'guess')))
  expect(await verify('right one')).toBe(200)
  const guesses = await Promise.all(Array.from({ length: 6 }, () => verify('guess')))
  expect(guesses.sort()).toEqual([400, 400, 400, 400, 400, 429])
})

test('whoever guesses at a number from elsewhere keeps its owner waiting there, not at home', async () => {
  const lin = await household.register('right one', '2001:db8:aaaa:1::5')
  const signIn = async (password: string, ip: string) => {
    const form = { username: lin.phone, password }
    return (await household.call('POST', '/api/auth/login', form, { 'x-forwarded-for': ip })).status
  }
  const guess = (ip: string) => Promise.all(Array.from({ length: 6 }, () => signIn('guess', ip)))
  // At home is also where a phone is used that has been signed in for long.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * DAY_MS })
  await lin.get('/api/auth/me', { 'x-forwarded-for': '9.9.9.3' })

  expect((await guess('9.9.9.1')).sort()).toEqual([400, 400, 400, 400, 400, 429])
  expect(await signIn('right one', '9.9.9.2')).toBe(429)
  // Phones take another address of their home every day.
  expect(await signIn('right one', '2001:db8:aaaa:1::6')).toBe(200)
  expect(await signIn('right one', '9.9.9.2')).toBe(429)
  expect(await signIn('right one', '9.9.9.3')).toBe(200)
  expect((await guess('2001:db8:aaaa:1::7')).sort()).toEqual([400, 400, 400, 400, 400, 429])
  vi.useRealTimers()
})

test('a crowd that registers from one address keeps the page from nobody', async () => {
  let registered = 0
  const crowd = Array.from({ length: 24 }, async (_, place) => {
    const form = { phone: String(15000000000 + place), password: '123456' }
    // A proxy adds the true address behind those that the sender claims.
    const from = { 'x-forwarded-for': `1.2.3.${place}, 2001:db8::${place}` }
    const { status } = await household.call('POST', '/api/auth/register', form, from)
    if (status === 200) registered += 1
    return status
  })
  expect((await household.call('GET', '/')).status).toBe(200)
  expect(registered).toBeLessThan(10)
  expect((await Promise.all(crowd)).sort()).toEqual([...Array(20).fill(200), ...Array(4).fill(429)])
  expect((await household.register()).token).toBeDefined()
})

test('registration can be closed', async () => {
  const lin = await household.register('right one')
  await household.restart(undefined, { takesNewcomers: false })
  expect((await household.call('GET', '/api/auth/config')).body.data.allow_password_register).toBe(false)
  const form = { phone: '13900000009', password: '123456' }
  expect((await household.call('POST', '/api/auth/register', form)).status).toBe(403)
  expect((await login(lin.phone, 'right one')).status).toBe(200)
  await household.restart()
})

test('the password of the signed-in person is asked, whatever name is sent along', async () => {
  const lin = await household.register('right one')
  const other = await household.register('other one')
  const verify = (password: string) =>
    lin.post('/api/auth/verify-password', { password, username: other.phone })
  expect((await verify('right one')).status).toBe(200)
  expect(await verify('other one')).toMatchObject({
    status: 400,
    body: { detail: '密码验证失败，请核对密码' },
  })
})

test('401 means that the login is dead, and nothing else does', async () => {
  const lin = await household.register()
  expect((await household.call('GET', '/api/books')).status).toBe(401)
  expect((await household.call('GET', '/api/books', undefined, { authorization: 'Bearer x' })).status).toBe(
    401,
  )
  const replies = await Promise.all([
    login(lin.phone, 'guess'),
    lin.post('/api/auth/verify-password', {}),
    lin.get('/api/categories?book_id=someone-elses'),
    lin.get('/api/categories'),
    lin.get('/api/nowhere'),
    household.call('POST', '/api/auth/wechat-login'),
  ])
  expect(replies.map(({ status }) => status)).toEqual([400, 400, 403, 400, 404, 400])
})

test('signing out ends this login and no other', async () => {
  const lin = await household.register('right one')
  const { token } = (await login(lin.phone, 'right one')).body
  expect((await lin.post('/api/auth/logout')).status).toBe(200)
  expect((await lin.get('/api/auth/me')).status).toBe(401)
  const elsewhere = { authorization: `Bearer ${token}` }
  expect((await household.call('GET', '/api/auth/me', undefined, elsewhere)).status).toBe(200)
})

test('neither passwords nor tokens lie in the data folder', async () => {
  const lin = await household.register('a secret of lin')
  await login(lin.phone, 'a secret of lin')
  const files = readdirSync(household.dataFolder).map((name) =>
    readFileSync(join(household.dataFolder, name)),
  )
  expect(files.length).toBeGreaterThan(0)
  expect(files.some((file) => file.includes(lin.phone))).toBe(true)
  expect(files.some((file) => file.includes('a secret of lin') || file.includes(lin.token))).toBe(false)
})
