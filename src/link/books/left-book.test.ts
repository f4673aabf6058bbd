import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { listen } from '@/platform/events'
import { getActiveBookId, setActiveBook } from '@/storage/active-book'
import { withSessionStore } from '@/storage/session'
import { recoveryArchive } from '@/storage/store/stored-records'
import { installLink } from '../install'
import { createTransaction } from '../records/entries'
import { runSyncCycle } from '../sync/sync-cycle'
import { useSyncStatus } from '../sync/sync-status'
import { startSyncServer } from '../sync/test-sync-server'
import { answerRequests, emptyDevice, refusal, signInHere, until } from '../test-household'
import { getCachedBooks, refreshBooks } from './books'

const HOME = { id: 'home', name: '家', currency: 'CNY', is_default: 1 }
const TRIP = { id: 'trip', name: '旅行', currency: 'CNY', is_default: 0 }
const LEFT = refusal(403, { detail: { code: 'BOOK_LEFT', message: '您已不在这个账本中', book_id: 'trip' } })

const told = vi.fn()

beforeEach(async () => {
  emptyDevice()
  told.mockClear()
  vi.spyOn(console, 'warn').mockReturnValue()
  onTestFinished(installLink())
  onTestFinished(listen('books:left', ({ detail }) => told(detail)))
  await signInHere({ bookId: 'home' })
  answerRequests({ 'GET /api/books': [HOME, TRIP] })
  await refreshBooks()
  setActiveBook('trip')
})
afterEach(() => vi.restoreAllMocks())

const recordLunch = () =>
  createTransaction({ type: 'EXPENSE', amount: '12.50', trans_date: '2024-05-06', notes: '午饭' })
const archived = () => withSessionStore((store) => recoveryArchive(store, 'trip'))

test('a pushed change that comes too late is told of, and the next book is open', async () => {
  const server = startSyncServer()
  server.refuses['午饭'] = 'BOOK_LEFT'
  localStorage.setItem('cq_scheduled_plans:u:user-1:b:trip', '[]')
  await recordLunch()
  await runSyncCycle()
  expect([getActiveBookId(), getCachedBooks().map(({ id }) => id)]).toEqual(['home', ['home']])
  expect(told).toHaveBeenCalledExactlyOnceWith({ name: '旅行', changes: 1, pictures: 0 })
  expect(await archived()).toMatchObject([{ events: [{ payload: { notes: '午饭' } }] }])
  expect(Object.keys(localStorage).filter((key) => key.includes('trip'))).toEqual([])
  await runSyncCycle()
  expect(useSyncStatus().syncLabel.value).toBe('已同步')
})

test.each([
  ['a question about the book', () => runSyncCycle()],
  ['a list that lacks the book', () => refreshBooks()],
  ['two answers at once', () => Promise.all([runSyncCycle(), refreshBooks()])],
])('%s tells the device, once', async (_, ask) => {
  answerRequests({
    'GET /api/books': [HOME],
    'GET /api/books/trip/members': LEFT,
    'GET /api/sync/bootstrap': LEFT,
  })
  await ask()
  await until(() => getActiveBookId() === 'home')
  expect(told).toHaveBeenCalledExactlyOnceWith({ name: '旅行', changes: 0, pictures: 0 })
  await refreshBooks()
  expect(told).toHaveBeenCalledOnce()
})

test('a book that the server does not know stays', async () => {
  answerRequests({
    'GET /api/books': [HOME],
    'GET /api/books/trip/members': refusal(403, { detail: '您不是这个账本的成员' }),
  })
  await recordLunch()
  expect((await refreshBooks()).map(({ id }) => id)).toEqual(['home', 'trip'])
  expect([getActiveBookId(), told.mock.calls]).toEqual(['trip', []])
})

test('whoever has no other book gets one from the next list', async () => {
  answerRequests({ 'GET /api/books': [TRIP] })
  await refreshBooks()
  localStorage.setItem('cq_cached_books:u:user-1', JSON.stringify([TRIP]))
  answerRequests({ 'GET /api/books/trip/members': LEFT, 'GET /api/books': [] })
  await refreshBooks()
  expect(getActiveBookId()).toBe('')
  answerRequests({ 'GET /api/books': [HOME] })
  await refreshBooks()
  expect(getActiveBookId()).toBe('home')
})
