import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { getActiveBookId } from '@/storage/active-book'
import { listBookRows } from '@/storage/views'
import { createTransaction } from '../records/entries'
import { syncNow } from '../sync/sync-engine'
import { lineCut, startSyncServer } from '../sync/test-sync-server'
import { emptyDevice, signInHere } from '../test-household'
import { leaveFamilyBook } from './leaving'

const BOOKS = ['trip', 'home'].map((id) => ({ id, name: id, currency: 'CNY' }))
const gone = { message: '你已退出「旅行」' }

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

test('also when they are on their way already', async () => {
  void syncNow()
  expect(await leaveFamilyBook('trip')).toEqual(gone)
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
