/*
 * Checks `ask` from the building of a request to the reading of its reply, against a made-up
 * server and a signed-in device. Refusals, timeouts and lost lines must give a sentence and a code
 * that callers can act on. Questions are dropped when user or book changed meanwhile, while deeds
 * still report their outcome. The last tests follow the idempotency key through repeats, and a
 * list of wrong calls is there for the type check alone.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { codeOf } from '@/base/failure'
import { setActiveBook } from '@/storage/active-book'
import { logout, setAuthToken } from '../login/change-login'
import { answerRequests, emptyDevice, refusal, signInHere } from '../test-household'
import { BOOK_LEFT, CONFLICT, LOGIN_ENDED, NO_ANSWER, NOT_FOUND, REFUSED, VAULT_LOCKED } from './api-errors'
import { ask } from './ask'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

const book_id = 'book-1'
/**
 * Fails as fetch does when no reply arrives: with a TypeError and no status.
 */
const lost = () => Promise.reject(new TypeError('Failed to fetch'))

/**
 * Makes the change while the request is being answered and waits for it, so the reply always meets
 * the changed device.
 */
const answerAfter = (change: () => unknown) =>
  answerRequests({
    'GET /api/accounts': async () => (await change(), []),
    'GET /api/invoices': async () => (await change(), []),
    'POST /api/invoices/1/set-default': async () => (await change(), { message: '已设为默认抬头' }),
  })

test('a request says who asks, and names each value where it belongs', async () => {
  const sent = answerRequests({
    'DELETE /api/accounts/a%26b/adjustment-logs/1': {},
    'PUT /api/books/b%2F1/members/li': {},
  })
  // The ampersand and the slash below would break the address unless each value is encoded for its
  // place in the path.
  const log = { book_id, account: 'a&b', log: '1' }
  await ask('DELETE /api/accounts/:account/adjustment-logs/:log', log, '')
  const member = { book_id: 'b/1', member: 'li', body: { member_alias: '小李' } }
  await ask('PUT /api/books/:book_id/members/:member', member, '')
  // The book goes into the query only where the path has no place for it; in the second request it
  // is part of the path and the query stays empty.
  expect(sent.map(({ query, body }) => [query, body])).toEqual([
    [{ book_id }, undefined],
    [{}, { member_alias: '小李' }],
  ])
  expect(sent[0]!.headers.get('Authorization')).toBe('Bearer token-1')

  // An empty book id is refused before anything is sent, so the count of requests remains two.
  await expect(ask('GET /api/accounts', { book_id: '' }, '')).rejects.toThrow('尚未选择本机账本')
  expect(sent).toHaveLength(2)
})

// A code from the server, as with 403, goes before the one derived from the status. 422 is final
// and reads REFUSED; 429 may pass later and so carries no code.
test.each([
  [401, {}, '没有成功', LOGIN_ENDED],
  [403, { detail: { code: BOOK_LEFT, message: '您已不在这个账本中' } }, '您已不在这个账本中', BOOK_LEFT],
  [404, {}, '没有成功', NOT_FOUND],
  [409, { detail: '今天已打卡' }, '今天已打卡', CONFLICT],
  [422, { detail: '金额无效' }, '金额无效', REFUSED],
  [423, { detail: '金库已锁定' }, '金库已锁定', VAULT_LOCKED],
  [429, { detail: '请稍候' }, '请稍候', undefined],
  [503, {}, '服务器没有回应', NO_ANSWER],
])('a refusal with %i and %j reads %s, with the code %s', async (status, body, sentence, code) => {
  answerRequests({ 'GET /api/invoices': refusal(status, body) })
  const error = await ask('GET /api/invoices', {}, '没有成功').catch((failure) => failure)
  expect([error.message, codeOf(error)]).toEqual([expect.stringContaining(sentence), code])
})

test('whoever asks over a dead line reads so after a while, also if they could withdraw the question', async () => {
  const limit = new AbortController()
  // Stands in for the time limit, so the test decides when it runs out.
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal)
  onTestFinished(() => timeout.mockRestore())
  answerRequests({
    'GET /api/invoices': ({ signal }: { signal: AbortSignal }) =>
      new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
  })
  const withdrawn = new AbortController()
  // Three askers: one without a signal, one with a signal that is never used, and one who
  // withdraws.
  const answers = [undefined, new AbortController().signal, withdrawn.signal].map((signal) =>
    ask('GET /api/invoices', {}, '没有成功', { signal }).catch((failure) => failure),
  )
  withdrawn.abort()
  // Awaited before the limit fires, so this error can only come from the withdrawal. It keeps its
  // name and is not turned into a complaint about the network.
  expect(await answers[2]).toMatchObject({ name: 'AbortError' })
  // Ends the other two; a signal of the caller's own must not switch the time limit off.
  limit.abort(new DOMException('signal timed out', 'TimeoutError'))
  const late = { message: '网络连接异常，请检查网络设置或稍后重试', code: NO_ANSWER }
  expect(await Promise.all(answers.slice(0, 2))).toEqual([
    expect.objectContaining(late),
    expect.objectContaining(late),
  ])
})

describe('after a late answer', () => {
  const changes: [string, () => unknown][] = [
    ['another book was opened', () => setActiveBook('book-2')],
    ['the user signed out', () => logout()],
    ['another login was stored', () => setAuthToken('token-2')],
  ]

  test.each(changes)('a question is not answered when %s', async (_, change) => {
    answerAfter(change)
    await expect(ask('GET /api/accounts', { book_id }, '')).rejects.toThrow('账号或账本已切换，已取消旧响应')
  })

  // A deed may already have been done on the server, so its answer is passed on where a question's
  // would be dropped.
  test.each(changes)('it is told all the same what became of a deed when %s', async (_, change) => {
    answerAfter(change)
    const deed = 'POST /api/invoices/:id/set-default'
    expect(await ask(deed, { id: '1' }, '')).toEqual({ message: '已设为默认抬头' })
  })

  // This question names no book, so opening another one leaves its answer valid.
  test('the book matters only to what is asked about one', async () => {
    answerAfter(() => setActiveBook('book-2'))
    expect(await ask('GET /api/invoices', {}, '')).toEqual([])
  })
})

test('an answer about another book is refused', async () => {
  // The header names the book the answer is about. It clashes with the first question, for book-1,
  // and fits the second, for book-2.
  const reply = new Response('[]', { headers: { 'X-CoinQuill-Book-ID': 'book-2' } })
  answerRequests({ 'GET /api/accounts': reply })
  await expect(ask('GET /api/accounts', { book_id }, '')).rejects.toThrow('响应账本与请求不一致')
  expect(await ask('GET /api/accounts', { book_id: 'book-2' }, '')).toEqual([])
})

/**
 * Gives the code of a failure, or the answer itself when there is one.
 */
const create = (name: string) => ask('POST /api/books', { once: true, body: { name } }, '').catch(codeOf)

test('a deed whose answer was lost comes again with its key, and later with a new one', async () => {
  // Three ways to lose an answer: a broken line, a gateway error and a body cut off in the middle.
  // Two whole answers follow.
  const answers: (() => unknown)[] = [
    lost,
    () => refusal(502),
    () => new Response('{"id"'),
    () => ({}),
    () => ({}),
  ]
  const sent = answerRequests({ 'POST /api/books': () => answers.shift()!() })
  for (let press = 0; press < 3; press++) expect(await create('旅行')).toBe(NO_ANSWER)
  await create('旅行')
  await create('旅行')
  const keys = sent.map(({ headers }) => headers.get('Idempotency-Key'))
  // The three lost tries and the fourth, which succeeds, share one key, so the server can
  // recognise them as one deed.
  expect(new Set(keys.slice(0, 4)).size).toBe(1)
  // The fourth was answered, so the same name sent again is a new wish and gets a new key.
  expect(keys[4]).not.toBe(keys[0])

  // Two different names take two keys. After two hours the repeat of the second name no longer
  // reuses its key, which makes three keys for three requests.
  const others = answerRequests({ 'POST /api/books': lost })
  await create('东京')
  await create('京都')
  // Fakes only the performance clock, which is then moved on by 7,200,000 ms without waiting.
  vi.useFakeTimers({ toFake: ['performance'] })
  vi.advanceTimersByTime(2 * 60 * 60_000)
  onTestFinished(() => void vi.useRealTimers())
  await create('京都')
  expect(new Set(others.map(({ headers }) => headers.get('Idempotency-Key'))).size).toBe(3)
})

/** The type check fails if the compiler takes one of these. */
export const wrongRequests = [
  // @ts-expect-error There is no such request.
  () => ask('GET /api/nothing', {}, ''),
  // @ts-expect-error It is about a book.
  () => ask('GET /api/accounts', {}, ''),
  // @ts-expect-error It has no body.
  () => ask('GET /api/books', { body: {} }, ''),
  // @ts-expect-error A name is a text.
  () => ask('POST /api/books', { once: true, body: { name: 5 } }, ''),
  // @ts-expect-error It must not be done twice.
  () => ask('POST /api/books', { body: { name: '旅行' } }, ''),
  // @ts-expect-error A month is asked for.
  () => ask('GET /api/transactions/month', { book_id, query: {} }, ''),
  // @ts-expect-error A book has no such thing.
  async () => (await ask('GET /api/books', {}, ''))[0]!.pages,
]
