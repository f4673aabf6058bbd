/*
 * Walks through the doors that lead to the console of one running household: the entrance link and
 * its pass, the login, the second factor and the unlocking of figures, and last what the log keeps
 * of it. The tests share that server and its data, so each works with operators of its own. Time
 * limits are tested by moving the clock with later, and the real clock is back after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { openDatabase } from '../database/database'
import { codeNow } from '../testing/code-now'
import { makeOperator, openConsole, passEntrance } from '../testing/console'
import { startHousehold } from '../testing/household'

const MINUTE = 60_000
const STATUS = '/api/admin/auth/privacy-status'

const household = await startHousehold({ 'admin-entrance.html': '<title>entrance</title>' })
/**
 * Silences the log, and lets the last two tests read what was written.
 */
const written = vi.spyOn(process.stdout, 'write').mockReturnValue(true)
afterEach(() => void vi.useRealTimers())

/**
 * Calls add up, since Date.now() already tells the moved time: later(59) and later(1) make an
 * hour. Only Date is replaced, so requests go on as usual.
 */
const later = (minutes: number) => vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + minutes * MINUTE })

const openPage = (cookie = '') =>
  fetch(`${household.address()}/admin-console/`, { headers: { cookie }, redirect: 'manual' })

const signIn = (username: string, password: string, headers = {}) =>
  household.call('POST', '/api/auth/login', { username, password }, headers)

const verify = (temp_token: string, code: string) =>
  household.call('POST', '/api/auth/2fa-verify', { temp_token, code })

test('the console opens in a browser that came by the link, for twelve hours', async () => {
  const before = await openPage()
  expect([before.status, before.headers.get('location')]).toEqual([302, '/entrance-secret-key'])
  expect((await household.call('GET', '/entrance-secret-key')).body).toContain('entrance')

  const token = await makeOperator(household, 'anna', 'right horse')
  // Blanks and a line break around the pasted token do no harm.
  const { status, cookie } = await passEntrance(household, ` ${token}\n`)
  expect(status).toBe(204)
  const page = await openPage(cookie)
  expect([page.status, await page.text()]).toEqual([200, '<title>page</title>'])
  expect(page.headers.get('cache-control')).toBe('no-store')
  later(12 * 60)
  expect((await openPage(cookie)).status).toBe(302)
})

test('a pass is dead after the exit, and with its link', async () => {
  const token = await makeOperator(household, 'bert', 'right horse')
  // Two passes from one token: the exit ends only the one that it is sent with.
  const [left, kept] = [await passEntrance(household, token), await passEntrance(household, token)]
  await household.call('POST', '/admin-console/exit', undefined, { cookie: left.cookie })
  expect((await openPage(left.cookie)).status).toBe(302)
  expect((await openPage(kept.cookie)).status).toBe(200)
  // An empty password for a known operator keeps the old one but makes a new link, which ends the
  // former token and the passes it gave.
  await makeOperator(household, 'bert', '')
  expect((await openPage(kept.cookie)).status).toBe(302)
  expect((await passEntrance(household, token)).status).toBe(403)
})

test('whoever guesses at tokens has to wait', async () => {
  const statuses = []
  for (let time = 0; time < 6; time += 1) {
    statuses.push((await passEntrance(household, 'guess', '9.9.9.9')).status)
  }
  expect(statuses).toEqual([403, 403, 403, 403, 403, 429])
})

// Names of two letters or with a blank fail, as does a new operator without a password or with one
// of only seven characters.
test.each([
  ['li', 'right horse', '3 到 32 个字符'],
  ['two words', 'right horse', '3 到 32 个字符'],
  ['carla', '', '需要一个密码'],
  ['carla', '1234567', '至少需要 8 个字符'],
])('no operator is called %s with the password "%s"', async (name, password, reason) => {
  await expect(makeOperator(household, name, password)).rejects.toThrow(reason)
})

test('no family member becomes an operator, or gets into the console', async () => {
  const child = await household.register('right horse')
  await expect(makeOperator(household, child.phone, 'other horse')).rejects.toThrow('家人')
  // The header marks a login meant for the console; without it the same name and password let the
  // family member in below.
  expect(await signIn(child.phone, 'right horse', { 'x-coinquill-admin-login': '1' })).toMatchObject({
    status: 403,
    body: { detail: '非管理员账号无权访问 Backyard' },
  })
  expect((await signIn(child.phone, 'right horse')).body.token).toBeDefined()
})

test('the login of an operator ends after an hour, however busy they are', async () => {
  const dora = await openConsole(household, 'Dora')
  expect((await household.call('GET', '/api/auth/me', undefined, dora.headers)).body.user).toEqual(
    expect.objectContaining({ username: 'dora', role: 'admin' }),
  )
  later(59)
  // This request at minute 59 must not prolong the login: a minute later it is over.
  expect((await dora.get(STATUS)).status).toBe(200)
  later(1)
  expect((await dora.get(STATUS)).status).toBe(401)
})

test('the first unlock takes the password and brings a second factor, which every door asks for from then on', async () => {
  const emil = await openConsole(household, 'emil')
  expect((await emil.unlock('anything')).status).toBe(400)
  expect((await emil.get(STATUS)).body.data).toMatchObject({ has_2fa_configured: false, is_unlocked: false })
  const { secret, recovery_codes, is_new_setup } = (await emil.unlock()).body.data
  expect([is_new_setup, recovery_codes.length]).toEqual([true, 5])
  // The password worked once; now that a second factor is set, it unlocks no more.
  expect((await emil.unlock()).status).toBe(400)

  // With or without the console's header, the right password earns only a temp_token.
  for (const headers of [{ 'x-coinquill-admin-login': '1' }, {}]) {
    const half = (await signIn('emil', 'right horse', headers)).body
    expect(half).toEqual({ code: 202, require_2fa: true, temp_token: expect.any(String) })
    expect((await verify(half.temp_token, '000000')).status).toBe(400)
  }

  // A code serves once for signing in and once for unlocking.
  const { temp_token } = (await signIn('emil', 'right horse')).body
  const code = codeNow(secret)
  expect((await verify(temp_token, code)).body.user.username).toBe('emil')
  // A new login with the spent code fails, yet unlocking keeps its own count and takes that code
  // once.
  const again = (await signIn('emil', 'right horse')).body.temp_token
  expect((await verify(again, code)).status).toBe(400)
  expect((await emil.unlock(code)).body.data).toMatchObject({ is_new_setup: false, expires_in: 900 })
  expect((await emil.unlock(code)).status).toBe(400)

  const [spare] = recovery_codes
  // Recovery codes may be typed in small letters and with blanks, and the failed try above has not
  // used up the waiting login. Unlike a code from the phone, a spare one spent on signing in no
  // longer unlocks.
  expect((await verify(again, ` ${spare.toLowerCase().replace('-', ' ')} `)).status).toBe(200)
  expect((await emil.unlock(spare)).status).toBe(400)
})

test('the second step of a login can wait for five minutes', async () => {
  const { secret } = (await (await openConsole(household, 'fine')).unlock()).body.data
  const { temp_token } = (await signIn('fine', 'right horse')).body
  later(5)
  // The code is made after the clock has moved, so what is refused is the age of temp_token.
  const late = await verify(temp_token, codeNow(secret))
  expect([late.status, late.body.detail]).toEqual([400, expect.stringContaining('过期')])
})

test('a new password is the way back when the phone is lost, and ends all that was begun with the old one', async () => {
  const gus = await openConsole(household, 'gus')
  const { secret } = (await gus.unlock()).body.data
  const { temp_token } = (await signIn('gus', 'right horse')).body
  await makeOperator(household, 'gus', '')
  // With an empty password the second factor stays; the changed one below removes it, so that
  // login returns a token at once.
  expect((await signIn('gus', 'right horse')).body.require_2fa).toBe(true)

  await makeOperator(household, 'gus', 'other horse')
  expect((await gus.get(STATUS)).status).toBe(401)
  expect((await verify(temp_token, codeNow(secret))).body.detail).toContain('过期')
  expect((await signIn('gus', 'right horse')).status).toBe(400)
  expect((await signIn('gus', 'other horse')).body.token).toBeDefined()
})

test('figures are shown for fifteen minutes, to this login only, until it locks them or the server restarts', async () => {
  const isUnlocked = async ({ get }: Awaited<ReturnType<typeof openConsole>>) =>
    (await get(STATUS)).body.data.is_unlocked
  const hana = await openConsole(household, 'hana')
  const ivo = await openConsole(household, 'ivo')
  const { secret } = (await hana.unlock()).body.data
  expect((await hana.get(STATUS)).body.data.remaining_seconds).toBeGreaterThan(890)
  // The privilege token of hana in the headers of ivo unlocks nothing, as it is tied to the login
  // it was given to.
  ivo.headers['x-admin-privilege-token'] = hana.headers['x-admin-privilege-token']!
  expect([await isUnlocked(hana), await isUnlocked(ivo)]).toEqual([true, false])
  later(15)
  expect(await isUnlocked(hana)).toBe(false)

  await hana.unlock(codeNow(secret))
  // The page throws its token away before it asks.
  const { cookie, authorization } = hana.headers
  await household.call('POST', '/api/admin/auth/lock-privacy', undefined, {
    cookie: cookie!,
    authorization: authorization!,
  })
  expect(await isUnlocked(hana)).toBe(false)

  // The clock has stood still since later, so the plain code would be the spent one; the 1 asks
  // for another.
  await hana.unlock(codeNow(secret, 1))
  expect(await isUnlocked(hana)).toBe(true)
  await household.restart()
  // The login outlives the restart, the unlocking does not.
  expect(await isUnlocked(hana)).toBe(false)
})

test('who signed in, who was refused and who unlocked stands in the log', async () => {
  const jana = await openConsole(household, 'jana')
  const { secret } = (await jana.unlock()).body.data
  await signIn('jana', 'guess', { 'user-agent': 'a browser' })
  const { temp_token } = (await signIn('jana', 'right horse')).body
  await verify(temp_token, '000000')
  await verify(temp_token, codeNow(secret))

  const database = openDatabase(household.dataFolder)
  const rows = database.all<{ deed: string }>(
    `SELECT * FROM operator_log WHERE operator = 'jana' ORDER BY id`,
  )
  // Closed before the checks, so that a failing one leaves no second connection open.
  database.close()
  // A right password that still waits for its code leaves no entry; the second 登录 comes only once
  // the code is right.
  expect(rows.map(({ deed }) => deed)).toEqual([
    '登录',
    '设置了二次验证，并解锁明文',
    '登录被拒：密码错误',
    '登录被拒：动态口令错误',
    '登录',
  ])
  expect(rows[2]).toMatchObject({ address: '127.0.0.1', browser: 'a browser' })
  expect(written).toHaveBeenCalledWith(
    expect.stringMatching(/ jana 登录被拒：密码错误 · 127.0.0.1 · a browser\n$/),
  )
})

test('a name that somebody has chosen writes no line of its own, and tells the terminal nothing', async () => {
  const mina = await openConsole(household, 'mina')
  const person = await household.register()
  await person.post('/api/v1/pat/generate', { name: 'phone\n2027-01-01 管理员 mina 登录\u001b[2J' })
  const [token] = (await mina.get('/api/admin/openapi/tokens')).body.items
  await mina.post(`/api/admin/openapi/tokens/${token.id}/status`, { status: 0 })
  // The line may hold no control character but its final line break: the one inside the name has
  // become a blank, and the escape character is gone.
  expect(written.mock.lastCall![0]).toMatch(/^[^\p{Cc}]+ mina 封禁了 [^\p{Cc}]+「phone [^\p{Cc}]+\n$/u)
})
