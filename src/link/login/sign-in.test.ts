import { beforeEach, expect, test, vi } from 'vitest'
import { listen } from '@/platform/events'
import { getActiveBookId, setActiveBook } from '@/storage/active-book'
import { setAuthToken } from './change-login'
import { getAuthToken, hasStoredUser } from './credentials'
import { readHeldLedger } from './held-ledger'
import { NO_ANSWER } from '../requests/api-errors'
import { noteSynced } from '../sync/sync-status'
import { fetchAuthConfig, loginByPassword, registerAccount, verify2FALogin } from './sign-in'
import { answerRequests, emptyDevice, refusal } from '../test-household'

const USER = { id: 'user-1', username: 'he', phone: '13800000000' }
const BOOK = { id: 'book-1', name: '日常', currency: 'CNY', is_default: 1 }

beforeEach(emptyDevice)

test('a login leaves a signed-in user with an open book', async () => {
  const signedIn = vi.fn()
  const stop = listen('auth:login', ({ detail }) => signedIn(detail))
  const sent = answerRequests({
    'POST /api/auth/login': { token: 'token-1', user: USER },
    'GET /api/books': [BOOK],
  })
  await loginByPassword('he', 'secret')
  stop()
  expect(sent[0]).toMatchObject({ body: { username: 'he', password: 'secret' } })
  expect(sent[0]!.headers.has('Authorization')).toBe(false)
  expect(getAuthToken()).toBe('token-1')
  expect(getActiveBookId()).toBe('book-1')
  expect(localStorage.getItem('cq_last_phone')).toBe('he')
  expect(signedIn).toHaveBeenCalledExactlyOnceWith({ user_id: 'user-1' })
})

test('a login stands when the books cannot be had', async () => {
  answerRequests({
    'POST /api/auth/register': { token: 'token-1', user: USER },
    'GET /api/books': refusal(503),
  })
  await registerAccount({ phone: USER.phone, password: 'secret' })
  expect(hasStoredUser()).toBe(true)
})

test('an account with a second factor is signed in by that factor only', async () => {
  answerRequests({
    'POST /api/auth/login': { code: 202, require_2fa: true, temp_token: 'half' },
    'POST /api/auth/2fa-verify': ({ body }: any) =>
      body.temp_token === 'half' && body.code === '123456' ? { token: 'token-1', user: USER } : refusal(400),
  })
  const { temp_token } = await loginByPassword('he', 'secret')
  expect({ ...localStorage }).toEqual({})
  await expect(verify2FALogin(temp_token!, '000000')).rejects.toThrow('2FA 核验失败')
  await verify2FALogin(temp_token!, '123456')
  expect(hasStoredUser()).toBe(true)
})

test.each([
  ['a refusal', refusal(400, { detail: '账号或密码不正确' }), '账号或密码不正确'],
  ['a reply without a reason', refusal(400), '登录失败'],
  ['a page instead of data', new Response('<!DOCTYPE html>'), '返回了 HTML 页面，HTTP 200'],
  ['a reply without a user', new Response('{"token":"t"}'), '登录响应数据异常，未获取到有效用户信息'],
])('%s is told to the person, and nobody is signed in', async (_, reply, message) => {
  answerRequests({ 'POST /api/auth/login': reply })
  await expect(loginByPassword('he', 'secret')).rejects.toThrow(message)
  expect(hasStoredUser()).toBe(false)
})

test('a server that is away is named with its address', async () => {
  vi.stubGlobal('fetch', async () => {
    throw new TypeError('Failed to fetch')
  })
  const address = `${location.origin}/api/auth/login`
  await expect(loginByPassword('he', 'secret')).rejects.toThrow(
    `无法连接至服务器 (${address})，请检查网络连接或服务器配置`,
  )
  await expect(fetchAuthConfig()).rejects.toMatchObject({ code: NO_ANSWER })
})

test('whoever signs in where nothing ever answers reads so within half a minute', async () => {
  const timeout = AbortSignal.timeout.bind(AbortSignal)
  const patience = vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => timeout(10))
  vi.stubGlobal(
    'fetch',
    (_: string, { signal }: { signal: AbortSignal }) =>
      new Promise((_answer, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
  )
  await expect(loginByPassword('he', 'secret')).rejects.toMatchObject({ code: NO_ANSWER })
  expect(Math.max(...patience.mock.calls.flat())).toBeLessThanOrEqual(30_000)
  patience.mockRestore()
})

test('on an address without encryption no password is sent', async () => {
  vi.stubGlobal('crypto', { subtle: undefined })
  const sent = answerRequests({ 'POST /api/auth/register': { token: 'token-1', user: USER } })
  await expect(registerAccount({ phone: USER.phone, password: 'secret' })).rejects.toThrow('https')
  expect(sent).toEqual([])
  vi.unstubAllGlobals()
})

test('a device knows whose ledger it holds by their number, also after they have signed out', async () => {
  const own = { ...BOOK, role: 'owner', proof: 'proof' }
  answerRequests({
    'POST /api/auth/login': { token: 'token-1', user: USER },
    'GET /api/books': [own, { ...own, id: 'never opened' }, { ...own, id: 'of others', role: 'editor' }],
  })
  await loginByPassword('he', 'secret')
  for (const id of ['of others', 'book-1']) {
    setActiveBook(id)
    noteSynced()
  }
  const { id, name, currency, proof } = own
  const held = { user_id: 'user-1', books: [{ id, name, currency, proof }] }
  expect(readHeldLedger(USER.phone)).toEqual(held)
  await setAuthToken()
  expect(readHeldLedger(USER.phone)).toEqual(held)
  expect(readHeldLedger('13900000000')).toBeUndefined()
})
