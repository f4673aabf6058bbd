import { expect, test, vi } from 'vitest'
import { codeNow } from '../testing/code-now'
import { openConsole } from '../testing/console'
import { startHousehold } from '../testing/household'

const household = await startHousehold({ 'web-entry-ended.html': '<title>ended</title>' })
vi.spyOn(process.stdout, 'write').mockReturnValue(true)

const ENTRY = '/api/admin/system/web-entry'
const idIn = (path: string) => path.split('/')[2]!

const signIn = async (username: string, headers: Record<string, string> = {}, password = 'right horse') =>
  household.call('POST', '/api/auth/login', { username, password }, headers)

test('the private address opens the ledger until there is a newer one, which ends the logins made there', async () => {
  const lin = await openConsole(household, 'lin')
  const mama = await household.register('right horse')
  const openPage = async (path: string) => (await household.call('GET', path)).status
  const isSignedIn = async ({ body: { token } }: Awaited<ReturnType<typeof signIn>>) =>
    (await household.call('GET', '/api/auth/me', undefined, { authorization: `Bearer ${token}` })).status ===
    200

  expect((await lin.get(ENTRY)).body).toEqual({ path: '' })
  expect(await household.call('GET', `/ledger/${'a'.repeat(43)}/`)).toMatchObject({
    status: 404,
    body: '<title>ended</title>',
  })
  const { path } = (await lin.post(ENTRY)).body
  expect(path).toMatch(/^\/ledger\/[\w-]{43}\/$/)
  expect((await lin.get(ENTRY)).body).toEqual({ path })
  expect([await openPage(path), await openPage(path.slice(0, -1))]).toEqual([200, 200])

  const entry = { 'x-coinquill-web-entry': idIn(path) }
  const [atHome, borrowed] = [await signIn(mama.phone), await signIn(mama.phone, entry)]
  expect([await isSignedIn(atHome), await isSignedIn(borrowed)]).toEqual([true, true])
  const invitation = { default_role: 'viewer', is_settlement_participant: 0, max_uses: 1, expire_days: 7 }
  for (const [door, body] of [
    ['/api/v1/pat/generate', { name: '捷径' }],
    [`/api/books/${mama.bookId}/invitations`, invitation],
  ] as const) {
    const makesKey = async ({ body: { token } }: typeof atHome) =>
      (await household.call('POST', door, body, { authorization: `Bearer ${token}` })).status
    expect([await makesKey(atHome), await makesKey(borrowed)]).toEqual([200, 403])
  }

  const renewed = (await lin.post(ENTRY)).body.path
  expect([await openPage(path), await openPage(renewed)]).toEqual([404, 200])
  expect([await isSignedIn(atHome), await isSignedIn(borrowed)]).toEqual([true, false])
  expect((await signIn(mama.phone, entry)).status).toBe(403)
})

test('an address that is renewed between the two steps of a login opens nothing', async () => {
  const otto = await openConsole(household, 'otto')
  const { secret } = (await otto.unlock()).body.data
  const entry = { 'x-coinquill-web-entry': idIn((await otto.post(ENTRY)).body.path) }
  const { temp_token } = (await signIn('otto', entry)).body
  const verify = () =>
    household.call('POST', '/api/auth/2fa-verify', { temp_token, code: codeNow(secret) }, entry)
  await otto.post(ENTRY)
  expect((await verify()).status).toBe(403)
})

test('a new second factor counts once its code was seen, and the unlock asks for it from then on', async () => {
  const [setup, toggle, status] = ['setup', 'toggle', 'status'].map((name) => `/api/admin/2fa/${name}`)
  const paula = await openConsole(household, 'paula')
  const isOn = async () => (await paula.get(status!)).body.data.enabled
  const switchOn = (code: string) => paula.post(toggle!, { enabled: true, totp_code: code })
  expect((await paula.post(setup!)).status).toBe(423)
  await paula.unlock()
  expect(await isOn()).toBe(true)
  await paula.post(toggle!, { enabled: false })
  expect(await isOn()).toBe(false)
  expect((await switchOn('123456')).body.detail).toContain('重新获取')

  const former = (await paula.post(setup!)).body.data
  const { secret, recovery_codes } = (await paula.post(setup!)).body.data
  expect(recovery_codes).toHaveLength(8)
  expect((await switchOn(codeNow(former.secret))).status).toBe(400)
  expect(await isOn()).toBe(false)
  expect((await switchOn(codeNow(secret))).status).toBe(200)
  expect(await isOn()).toBe(true)
  expect((await paula.unlock(codeNow(secret))).status).toBe(200)
  expect((await signIn('paula')).body.require_2fa).toBe(true)
})
