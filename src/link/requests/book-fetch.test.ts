import { beforeEach, describe, expect, test } from 'vitest'
import { setActiveBook } from '@/storage/active-book'
import { logout, setAuthToken } from '../login/change-login'
import { bookFetch, setMetadataRefreshHandler } from './book-fetch'
import { sessionFetch } from './session-fetch'
import { answerRequests, emptyDevice, signInHere } from '../test-household'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

test('a ledger request carries the login and names the book, its own one if it has one', async () => {
  const sent = answerRequests({ 'GET /api/accounts': [] })
  await bookFetch('/api/accounts?hidden=1')
  await bookFetch('/api/accounts?book_id=other')
  expect(sent.map(({ query }) => query)).toEqual([{ hidden: '1', book_id: 'book-1' }, { book_id: 'other' }])
  expect(sent[0]!.headers.get('Authorization')).toBe('Bearer token-1')
})

test('without a book nothing is asked', async () => {
  await signInHere({ userId: 'user-2', bookId: '' })
  const sent = answerRequests({})
  await expect(bookFetch('/api/accounts')).rejects.toThrow('尚未选择本机账本')
  expect(sent).toEqual([])
})

describe.each([{ ask: bookFetch }, { ask: sessionFetch }])('a late reply to $ask.name', ({ ask }) => {
  const changes: [string, () => unknown][] = [
    ['another book was opened', () => setActiveBook('book-2')],
    ['the user signed out', () => logout()],
    ['another login was stored', () => setAuthToken('token-2')],
  ]

  test.each(changes)('is refused when %s', async (_, change) => {
    answerRequests({ 'GET /api/accounts': change })
    await expect(ask('/api/accounts')).rejects.toThrow('账号或账本已切换，已取消旧响应')
  })

  test.each(changes)('is not read when %s while the body arrived', async (_, change) => {
    answerRequests({ 'GET /api/accounts': [] })
    const reply = await ask('/api/accounts', {}, '请重新核对')
    await change()
    await expect(reply.json()).rejects.toThrow('请重新核对')
  })
})

test('a reply about another book is refused', async () => {
  answerRequests({
    'GET /api/accounts': new Response('[]', { headers: { 'X-CoinQuill-Book-ID': 'book-2' } }),
  })
  await expect(bookFetch('/api/accounts')).rejects.toThrow('响应账本与请求不一致')
  await expect(bookFetch('/api/accounts?book_id=book-2')).resolves.toHaveProperty('ok', true)
})

test('a change of categories on the server brings the new list before its reply is read', async () => {
  const refreshed: string[] = []
  setMetadataRefreshHandler(async (list) => void refreshed.push(list))
  answerRequests({ 'POST /api/categories/reset-to-master': { done: true }, 'GET /api/categories': [] })
  await (await bookFetch('/api/categories')).json()
  expect(refreshed).toEqual([])
  const reply = await bookFetch('/api/categories/reset-to-master', { method: 'POST' })
  expect(await reply.json()).toEqual({ done: true })
  expect(refreshed).toEqual(['categories'])
})
