import { expect, test, vi } from 'vitest'
import { createAuthenticator } from '../testing/authenticator'
import { startHousehold } from '../testing/household'

vi.mock(import('../people/passwords'), async (original) => ({
  ...(await original()),
  hashPassword: async (password) => `hash of ${password}`,
}))

const household = await startHousehold()
const HOME = 'http://localhost:8008'
const VAULT = '/api/v1/portfolio/vault'

/** Someone with an open vault, and what their page asks about passkeys. */
async function owner() {
  const person = await household.register()
  const { vault_token } = (await person.post(`${VAULT}/set-pin`, { pin: '1234' })).body
  const ask = (step: string, body: object = {}, origin = HOME, token = vault_token) =>
    person.post(`${VAULT}/webauthn/${step}`, body, { origin, 'x-vault-token': token })
  const status = async (referer = `${HOME}/`) =>
    (await person.get(`${VAULT}/webauthn/status`, { referer })).body
  return { ...person, vault_token, ask, status }
}

/** The same with a passkey. */
async function passkeyOwner() {
  const person = await owner()
  const phone = createAuthenticator()
  const options = (await person.ask('registration/options')).body
  const reply = await person.ask('registration/verify', phone.register(options, HOME))
  expect(reply.body).toEqual({ success: true, registered: true })
  return { ...person, phone }
}

test('a passkey opens the vault, until there is a new PIN', async () => {
  const { ask, status, phone, ...person } = await passkeyOwner()
  expect(await status()).toEqual({ configured: true, registered: true })
  const options = (await ask('authentication/options', {}, HOME, '')).body
  const opened = await ask('authentication/verify', phone.prove(options, HOME), HOME, '')
  expect(opened.body).toEqual({ success: true, vault_token: expect.any(String) })

  const again = (await ask('authentication/options')).body
  const open = { 'x-vault-token': opened.body.vault_token }
  expect((await person.post(`${VAULT}/set-pin`, { pin: '5678' }, open)).status).toBe(200)
  expect(await status()).toEqual({ configured: true, registered: false })
  expect((await ask('authentication/verify', phone.prove(again, HOME))).status).toBe(400)
  expect((await ask('authentication/options')).body.detail).toBe('还没有注册通行密钥，请使用金库 PIN')
})

test('registration takes an open vault and names the person', async () => {
  const { ask, phone } = await owner()
  expect((await ask('registration/options', {}, HOME, '')).status).toBe(423)
  const { publicKey } = (await ask('registration/options')).body
  expect(publicKey.user).toMatchObject({ name: phone, displayName: phone })
  expect(publicKey.authenticatorSelection.userVerification).toBe('required')
})

test('what a passkey signed counts once, for its person, its page and its purpose', async () => {
  const mother = await passkeyOwner()
  const child = await passkeyOwner()
  const options = async () => (await mother.ask('authentication/options')).body
  const prove = (body: object, person = mother) => person.ask('authentication/verify', body)
  const outcomes: Record<string, number> = {}
  const note = async (what: string, reply: Promise<{ status: number }>) =>
    (outcomes[what] = (await reply).status)

  const good = mother.phone.prove(await options(), HOME)
  await note('the first time', prove(good))
  await note('twice', prove(good))
  await note('by another person', prove(mother.phone.prove(await options(), HOME), child))
  await note("with another person's passkey", prove(child.phone.prove(await options(), HOME)))
  await note('from another page', prove(mother.phone.prove(await options(), 'http://localhost:9')))
  await note('from another host', prove(mother.phone.prove(await options(), 'http://evil.example')))
  await note('by someone unverified', prove(mother.phone.prove(await options(), HOME, false)))
  const registration = (await mother.ask('registration/options')).body
  await note('for another purpose', prove(mother.phone.prove(registration, HOME)))
  const anew = mother.phone.register((await child.ask('registration/options')).body, HOME)
  await note('as a new one of another person', child.ask('registration/verify', anew))
  const late = mother.phone.prove(await options(), HOME)
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5 * 60_000 })
  await note('too late', prove(late))
  vi.useRealTimers()

  const { 'the first time': first, ...others } = outcomes
  expect(first).toBe(200)
  expect(others).toEqual(Object.fromEntries(Object.keys(others).map((what) => [what, 400])))
})

test.each([
  ['http://127.0.0.1:8008', false],
  ['http://[::1]:8008', false],
  ['http://192.168.1.5', false],
  ['https://home.example', true],
])('can %s have passkeys? %s', async (origin, configured) => {
  const { ask, status } = await owner()
  expect(await status(`${origin}/`)).toEqual({ configured, registered: false })
  const { status: answer, body } = await ask('registration/options', {}, origin)
  expect(answer).toBe(configured ? 200 : 400)
  if (!configured) expect(body.detail).toContain('localhost')
})

test('a certificate that comes with a passkey makes the server ask nowhere', async () => {
  const { ask } = await owner()
  const options = (await ask('registration/options')).body
  const asked = vi.spyOn(globalThis, 'fetch')
  const registration = createAuthenticator().register(options, HOME, true, CERTIFICATE)
  expect((await ask('registration/verify', registration)).status).toBe(400)
  expect(asked.mock.calls.map(([address]) => String(address))).not.toContain('http://127.0.0.1:9/')
  asked.mockRestore()
})

/** It says that its revocations stand at http://127.0.0.1:9/. */
const CERTIFICATE = new Uint8Array(
  Buffer.from(
    'MIIBlDCCATugAwIBAgIUTgzu1DvUSzYEAsGhDHQ2G6zoc4UwCgYIKoZIzj0EAwIwDDEKMAgGA1UEAwwBYTAgFw0yNzAxMDIxNTAw' +
      'MDlaGA8yMTI2MTIwOTE1MDAwOVowDDEKMAgGA1UEAwwBYTBZMBMGByqGSM49AgEGCCqGSM49AwEHA0IABOuIxqcQw0H7zoNOv8mh' +
      'tfmFj6tddIGJuU8m5maXcGkPnD54yfd2G1JpVCWDnPFnsomixCv4SIsEboAWS+4/CMmjeTB3MB0GA1UdDgQWBBTudZ37gkXWUMM8' +
      'wMZ/XRFxCuEeCzAfBgNVHSMEGDAWgBTudZ37gkXWUMM8wMZ/XRFxCuEeCzAPBgNVHRMBAf8EBTADAQH/MCQGA1UdHwQdMBswGaAX' +
      'oBWGE2h0dHA6Ly8xMjcuMC4wLjE6OS8wCgYIKoZIzj0EAwIDRwAwRAIgUi68qD/nngrO6r+zmRQWVk4jxS884q3xKg3IMV7oFPIC' +
      'ICq7qmE/YG9as0fkrvBQ4rNOub0Qs/f4LHNmVhw6z+3W',
    'base64',
  ),
)
