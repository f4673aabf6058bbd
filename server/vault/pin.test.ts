import Sqlite from 'better-sqlite3'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { startHousehold, type Person } from '../testing/household'

// The real check takes long, on purpose.
vi.mock(import('../people/passwords'), async (original) => ({
  ...(await original()),
  hashPassword: async (password) => `hash of ${password}`,
  isPassword: async (typed, kept) => kept === `hash of ${typed}`,
}))

const household = await startHousehold()
const VAULT = '/api/v1/portfolio/vault'

const setPin = ({ post }: Person, pin: string, more: object = {}, token = '') =>
  post(`${VAULT}/set-pin`, { pin, ...more }, { 'x-vault-token': token })
const verify = ({ post }: Person, pin: string) => post(`${VAULT}/verify-pin`, { pin })

/** Someone with the PIN 1234, and the token that opens their vault. */
async function owner() {
  const person = await household.register('noodles')
  const { body } = await setPin(person, '1234')
  return { person, token: body.vault_token as string }
}

test('the first PIN is free, and the status tells every device of it', async () => {
  const person = await household.register()
  expect((await person.get(`${VAULT}/status`)).body).toEqual({ has_pin: false })
  expect((await setPin(person, '1234')).body).toEqual({ success: true, vault_token: expect.any(String) })
  expect((await person.get(`${VAULT}/status`)).body).toEqual({ has_pin: true })
})

test.each([
  ['nothing', {}, false, 423],
  ['an open vault', {}, true, 200],
  ['the login password', { master_password: 'noodles' }, false, 200],
  ['a wrong password', { master_password: 'rice' }, false, 423],
])('over an existing PIN someone with %j gets %j', async (_, proof, isOpen, status) => {
  const { person, token } = await owner()
  const reply = await setPin(person, '5678', proof, isOpen ? token : '')
  expect(reply.status).toBe(status)
  expect((await verify(person, '5678')).status).toBe(status === 200 ? 200 : 400)
  if (status === 423) expect(reply.body.detail).toContain('PIN')
})

test('a vault token is good for its person and login, until a new PIN ends it', async () => {
  const { person, token } = await owner()
  const other = await owner()
  expect((await setPin(other.person, '5678', {}, token)).status).toBe(423)
  const second = await household.signIn(person.phone, 'noodles')
  expect((await setPin(second, '5678', {}, token)).status).toBe(423)
  const { body } = await setPin(person, '5678', {}, token)
  expect((await setPin(person, '9999', {}, token)).status).toBe(423)
  expect((await setPin(person, '9999', {}, body.vault_token)).status).toBe(200)
})

test('a vault that nobody uses for half an hour is locked', async () => {
  const { person, token } = await owner()
  const look = async (minutes: number) => {
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + minutes * 60_000 })
    const path = `/api/v1/portfolio/summary?book_id=${person.bookId}`
    return (await person.get(path, { 'x-vault-token': token })).status
  }
  expect([await look(29), await look(29), await look(30)]).toEqual([200, 200, 423])
  vi.useRealTimers()
})

test('a wrong PIN is a 400, and the fourth one has to wait, also after a restart', async () => {
  const { person } = await owner()
  for (let time = 0; time < 3; time += 1) {
    const { status, body } = await verify(person, '0000')
    expect([status, body.detail.code]).toEqual([400, 'INVALID_VAULT_PIN'])
  }
  await household.restart()
  expect((await verify(person, '1234')).status).toBe(429)
})

test('after ten wrong ones in a row only the login password helps', async () => {
  const { person } = await owner()
  const file = new Sqlite(join(household.dataFolder, 'ledger.db'))
  file.prepare('UPDATE vaults SET wrong_pins = 9 WHERE user_id = ?').run(person.user.id)
  file.close()
  expect((await verify(person, '0000')).status).toBe(400)
  expect((await verify(person, '1234')).body.detail).toContain('请用登录密码重置')
  expect((await setPin(person, '5678', { master_password: 'noodles' })).status).toBe(200)
  expect((await verify(person, '5678')).status).toBe(200)
})

test.each(['123', '12345', '12a4', 1234])('%j is no PIN', async (pin) => {
  const person = await household.register()
  expect((await setPin(person, pin as string)).status).toBe(422)
})
