import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { listen } from '@/platform/events'
import { getActiveBookId } from '@/storage/active-book'
import { listBookRows } from '@/storage/views'
import { createTransaction } from '../records/entries'
import { runSyncCycle } from '../sync/sync-cycle'
import { lineCut, startSyncServer } from '../sync/test-sync-server'
import { emptyDevice, signInHere } from '../test-household'
import { leaveFamilyBook } from './leaving'

const BOOKS = ['trip', 'home'].map((id) => ({ id, name: id, currency: 'CNY' }))
const gone = { message: '您已退出「旅行」' }

let server: ReturnType<typeof startSyncServer>

beforeEach(async () => {
  emptyDevice()
  vi.spyOn(console, 'warn').mockReturnValue()
  onTestFinished(() => void vi.restoreAllMocks())
  await signInHere({ bookId: 'trip' })
  localStorage.setItem('cq_cached_books:u:user-1', JSON.stringify(BOOKS))
  server = startSyncServer()
  server.answers['DELETE /api/books/trip/members/user-1'] = () => gone
  await createTransaction({ type: 'EXPENSE', amount: '12.50', trans_date: '2024-05-06', notes: '午饭' })
})

test('whoever leaves a book sends their last changes first', async () => {
  expect(await leaveFamilyBook('trip')).toEqual(gone)
  expect(server.feed).toMatchObject([{ payload: { notes: '午饭' } }])
  expect([getActiveBookId(), listBookRows('trip')]).toEqual(['home', []])
})

test('whoever leaves while the last change is on its way waits for it', async () => {
  void runSyncCycle()
  await leaveFamilyBook('trip')
  expect(server.feed).toMatchObject([{ payload: { notes: '午饭' } }])
})

test('what another page has recorded in the last moment is told of', async () => {
  const told = vi.fn()
  onTestFinished(listen('books:left', ({ detail }) => told(detail)))
  server.answers['DELETE /api/books/trip/members/user-1'] = async () => {
    await createTransaction({ type: 'EXPENSE', amount: '5', trans_date: '2024-05-06', notes: '奶茶' })
    return gone
  }
  await leaveFamilyBook('trip')
  expect(told).toHaveBeenCalledExactlyOnceWith({ name: 'trip', changes: 1, pictures: 0 })
})

test.each([
  ['they can not be sent', () => void (server.interrupt = lineCut)],
  ['the server refuses one', () => void (server.refuses['午饭'] = 'INVALID')],
])('and stays while %s', async (_, trouble) => {
  trouble()
  await expect(leaveFamilyBook('trip')).rejects.toThrow('还有 1 项改动没有送达云端')
  expect(server.paths()).not.toContain('/api/books/trip/members/user-1')
  expect(getActiveBookId()).toBe('trip')
})
