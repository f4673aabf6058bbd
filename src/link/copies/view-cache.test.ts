/*
 * Checks the copies of views on an emptied device where a user has just signed in. Entries go in
 * through the module's own writer and come back through its reader, with localStorage between
 * them. The reader depends on the active book, so switching the book decides which copies a test
 * can see. Fake clocks give successive entries different times.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { setActiveBook } from '@/storage/active-book'
import { live } from '@/storage/live'
import { makingRoom, storedKeys } from './making-room'
import { emptyDevice, signInHere } from '../test-household'
import { readViewCache, writeViewCache } from './view-cache'

const isText = (data: unknown) => typeof data === 'string'
const read = (name: string) => readViewCache(name, isText)

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

test('a view is kept for its book, and only while it still has the right form', () => {
  writeViewCache('assets-summary', 'much')
  expect(read('assets-summary')).toBe('much')
  expect(readViewCache('assets-summary', Array.isArray)).toBeUndefined()
  setActiveBook('book-2')
  expect(read('assets-summary')).toBeUndefined()
})

test('an answer that repeats itself wakes nobody', async () => {
  vi.useFakeTimers()
  const look = vi.fn(() => read('assets-summary'))
  const shown = live(look)
  const looksAfter = async (data: string) => {
    // The new entry gets a different updatedAt, yet the second write of 'much' leaves the count at
    // 1, because only the text from "data" onwards is compared.
    vi.advanceTimersByTime(1000)
    writeViewCache('assets-summary', data)
    await nextTick()
    return [shown.value, look.mock.calls.length]
  }
  expect(await looksAfter('much')).toEqual(['much', 1])
  expect(await looksAfter('much')).toEqual(['much', 1])
  expect(await looksAfter('more')).toEqual(['more', 2])
  vi.useRealTimers()
})

test('the newest 40 views of each book stay', () => {
  vi.useFakeTimers()
  for (const bookId of ['book-2', 'book-1']) {
    setActiveBook(bookId)
    for (let day = 0; day < 45; day++) {
      // Dropping sorts by updatedAt, so the writes need distinct times: of 45 views, day-0 to
      // day-4 go and 40 stay per book.
      vi.advanceTimersByTime(1000)
      writeViewCache(`day-${day}`, 'figures')
    }
  }
  vi.useRealTimers()
  expect(storedKeys('cq_view_v1:')).toHaveLength(80)
  expect([read('day-4'), read('day-5'), read('day-44')]).toEqual([undefined, 'figures', 'figures'])
})

test('when the storage is full, the views make room', () => {
  writeViewCache('large', 'view')
  makingRoom(() => {
    // Fails as long as the view is there, so the token can only be stored on a second run, after
    // the view has gone.
    if (read('large')) throw new DOMException('full', 'QuotaExceededError')
    localStorage.setItem('cq_token', 'kept')
  })
  expect(localStorage.getItem('cq_token')).toBe('kept')
})
