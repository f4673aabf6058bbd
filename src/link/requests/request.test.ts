import { beforeEach, describe, expect, test, vi } from 'vitest'
import { listen } from '@/platform/events'
import { setActiveBook } from '@/storage/active-book'
import { getAuthToken, isRemoteAuthRequired, logout, setAuthToken } from '../login/credentials'
import { apiFetch, isBookScopedPath, setMetadataRefreshHandler } from './request'
import { answerRequests, emptyDevice, later, refusal, signInHere } from '../test-household'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

test.each([
  ['/api/transactions', true],
  ['/api/transactions?page=2', true],
  ['/api/transactions/month', true],
  ['/api/transactionsearch', false],
  ['/api/v1/ai/chat/sessions', true],
  ['/api/v1/ai/jobs/7', false],
  ['/api/user/profile-stats?fresh=1', true],
  ['/api/user/profile-stats/more', false],
  ['/api/books', false],
  ['/api/sync/delta', false],
])('%s belongs to one book: %s', (path, scoped) => {
  expect(isBookScopedPath(path)).toBe(scoped)
})

test('a ledger request carries the login and names the book, its own one if it has one', async () => {
  const sent = answerRequests({ 'GET /api/accounts': [] })
  await apiFetch('/api/accounts?hidden=1')
  await apiFetch('/api/accounts?book_id=other')
  expect(sent.map(({ query }) => query)).toEqual([{ hidden: '1', book_id: 'book-1' }, { book_id: 'other' }])
  expect(sent[0]!.headers.get('Authorization')).toBe('Bearer token-1')
})

describe('a reply that comes too late', () => {
  const changes: [string, () => void][] = [
    ['another book was opened', () => setActiveBook('book-2')],
    ['the user signed out', () => logout()],
    ['another login was stored', () => setAuthToken('token-2')],
  ]

  test.each(changes)('is refused when %s', async (_, change) => {
    answerRequests({ 'GET /api/accounts': change })
    await expect(apiFetch('/api/accounts')).rejects.toThrow('账号或账本已切换，已取消旧响应')
  })

  test.each(changes)('is not read when %s while the body arrived', async (_, change) => {
    answerRequests({ 'GET /api/accounts': [] })
    const reply = await apiFetch('/api/accounts')
    change()
    await expect(reply.json()).rejects.toThrow('账号或账本已切换，已取消旧响应')
  })
})

test('a reply about another book is refused', async () => {
  answerRequests({
    'GET /api/accounts': new Response('[]', { headers: { 'X-CoinQuill-Book-ID': 'book-2' } }),
  })
  await expect(apiFetch('/api/accounts')).rejects.toThrow('响应账本与请求不一致')
  await expect(apiFetch('/api/accounts?book_id=book-2')).resolves.toHaveProperty('ok', true)
})

describe('a 401', () => {
  const wrongPin = { detail: { code: 'INVALID_VAULT_PIN' } }

  test.each([
    ['/api/books', {}, {}, true],
    ['/api/auth/me', {}, {}, true],
    ['/api/auth/verify-password', {}, {}, false],
    ['/api/v1/portfolio/vault/verify-pin', wrongPin, {}, false],
    ['/api/v1/quick-record', {}, { Authorization: 'Bearer a personal token' }, false],
  ])('to %s with the body %j and the headers %j ends the login: %s', async (path, body, headers, ends) => {
    const expired = vi.fn()
    const stop = listen('auth:remote-expired', expired)
    answerRequests({ [`GET ${path}`]: refusal(401, body) })
    expect((await apiFetch(path, { headers: headers as HeadersInit })).status).toBe(401)
    stop()
    expect(isRemoteAuthRequired()).toBe(ends)
    expect(expired).toHaveBeenCalledTimes(ends ? 1 : 0)
  })

  test('to an older login leaves the new one alone', async () => {
    const reply = later<Response>()
    answerRequests({ 'GET /api/books': () => reply.promise })
    const asked = apiFetch('/api/books')
    setAuthToken('token-2')
    reply.settle(refusal(401))
    await asked
    expect(getAuthToken()).toBe('token-2')
  })
})

test('an expired login is answered on the device, and may still ask who it is', async () => {
  const sent = answerRequests({ 'GET /api/books': refusal(401), 'GET /api/auth/me': {} })
  await apiFetch('/api/books')
  const reply = await apiFetch('/api/accounts')
  expect(reply.status).toBe(401)
  expect(await reply.json()).toMatchObject({
    error: { code: 'REMOTE_AUTH_REQUIRED' },
    detail: { message: '云端登录已过期，本机仍可记账；请重新登录后继续同步' },
  })
  await apiFetch('/api/auth/me')
  expect(sent.map(({ path }) => path)).toEqual(['/api/books', '/api/auth/me'])
})

test('a change of categories on the server brings the new list before its reply is read', async () => {
  const refreshed: string[] = []
  setMetadataRefreshHandler(async (list) => void refreshed.push(list))
  answerRequests({ 'POST /api/categories/reset-to-master': { done: true }, 'GET /api/categories': [] })
  await (await apiFetch('/api/categories')).json()
  expect(refreshed).toEqual([])
  const reply = await apiFetch('/api/categories/reset-to-master', { method: 'POST' })
  expect(await reply.json()).toEqual({ done: true })
  expect(refreshed).toEqual(['categories'])
})
