import { beforeEach, describe, expect, test } from 'vitest'
import { getActiveBookId, setActiveBook } from '@/storage/active-book'
import {
  createBook,
  ensureBookReady,
  getCachedBooks,
  getCurrentBookCurrency,
  loadBookList,
  refreshBooks,
  switchBook,
} from './books'
import { logout } from '../login/change-login'
import { lineCut } from '../sync/test-sync-server'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '../test-household'

const HOME = { id: 'home', name: '家', currency: 'CNY' }
const TRIP = { id: 'trip', name: '旅行', currency: 'JPY', is_default: 1 }

beforeEach(emptyDevice)

describe('the first list after a login', () => {
  test.each([
    ['opens the default book', [HOME, TRIP], 'trip'],
    ['opens the first book when none is the default', [HOME, { ...TRIP, is_default: 0 }], 'home'],
    [
      "opens the family's book for whoever never used their own",
      [
        { ...HOME, is_shared: true },
        { ...TRIP, transaction_count: 0 },
      ],
      'home',
    ],
    [
      "opens the own book of whoever may only read the family's",
      [
        { ...HOME, is_shared: true, rights: { view: true, add: false } },
        { ...TRIP, transaction_count: 0 },
      ],
      'trip',
    ],
    [
      'opens the own book of whoever uses it',
      [
        { ...HOME, is_shared: true },
        { ...TRIP, transaction_count: 1 },
      ],
      'trip',
    ],
  ])('%s', async (_, books, opened) => {
    await signInHere({ bookId: '' })
    answerRequests({ 'GET /api/books': books })
    await ensureBookReady()
    expect(getActiveBookId()).toBe(opened)
    expect(getCachedBooks().find((book) => book.is_default)?.id).toBe(opened)
  })

  test('is needed once: without it there is no book to write into', async () => {
    await signInHere({ bookId: '' })
    answerRequests({ 'GET /api/books': refusal(500) })
    await expect(ensureBookReady()).rejects.toThrow('尚未确认本地账本，请联网加载账本后重试')
    logout()
    await expect(ensureBookReady()).rejects.toThrow('请先登录')
  })
})

test('known books are there at once, and several askers cause one request', async () => {
  await signInHere({ bookId: 'home' })
  const reply = later<object[]>()
  const sent = answerRequests({ 'GET /api/books': () => reply.promise })
  localStorage.setItem('cq_cached_books:u:user-1', JSON.stringify([HOME, { name: 'no id' }]))
  const lists = await Promise.all([loadBookList(), loadBookList()])
  expect(lists.map((list) => list.map(({ id }) => id))).toEqual([['home'], ['home']])
  expect(sent).toHaveLength(1)
  reply.settle([HOME])
})

test('a list that was asked for before a book was created does not drop that book', async () => {
  await signInHere({ bookId: 'home' })
  const list = later<object[]>()
  answerRequests({ 'GET /api/books': () => list.promise, 'POST /api/books': TRIP })
  const refreshed = refreshBooks()
  await createBook('旅行')
  list.settle([HOME])
  expect((await refreshed).map(({ id }) => id)).toEqual(['home', 'trip'])
})

test('whomever the server has lost stays among the creators of a book', async () => {
  await signInHere({ bookId: 'home' })
  const creators = [{ creator_id: 'father' }, { creator_id: 'son' }]
  for (const known of [creators, creators.slice(0, 1)]) {
    answerRequests({ 'GET /api/books': [{ ...HOME, creators: known }] })
    await refreshBooks()
  }
  expect(getCachedBooks()[0]!.creators).toEqual(creators)
})

test('a book whose creation was never answered is in the list all the same', async () => {
  await signInHere({ bookId: 'home' })
  answerRequests({ 'GET /api/books': [HOME, TRIP], 'POST /api/books': lineCut })
  await expect(createBook('旅行')).rejects.toThrow('网络连接异常')
  await until(() => getCachedBooks().length === 2)
})

test('a list that arrives after the user has left is not kept', async () => {
  await signInHere({ bookId: 'home' })
  answerRequests({
    'GET /api/books': () => {
      logout()
      return [HOME]
    },
  })
  expect(await refreshBooks()).toEqual([])
  expect(localStorage.getItem('cq_cached_books:u:user-1')).toBeNull()
})

test('only a book that this device knows can be opened', async () => {
  await signInHere({ bookId: 'home' })
  answerRequests({ 'GET /api/books': [HOME, TRIP] })
  await refreshBooks()
  await expect(switchBook('elsewhere')).rejects.toThrow('此账本尚未在本机确认，请联网加载账本列表')
  expect(getActiveBookId()).toBe('home')
  expect(await switchBook('trip')).toEqual({ status: 'ok', message: '已切换本机账本' })
  expect(getCurrentBookCurrency()).toBe('JPY')
})

test('the currency of a book is remembered when the list no longer names it', async () => {
  await signInHere({ bookId: 'trip' })
  answerRequests({ 'GET /api/books': [TRIP] })
  await refreshBooks()
  answerRequests({ 'GET /api/books': [HOME] })
  await refreshBooks()
  expect(getCurrentBookCurrency()).toBe('JPY')
  setActiveBook('unheard of')
  expect(getCurrentBookCurrency()).toBe('CNY')
})
