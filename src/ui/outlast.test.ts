/*
 * Checks that outlast gives back the same state to one owner and begins anew when the book or the
 * person changes.
 */
import { beforeEach, expect, test } from 'vitest'
import { emptyDevice, signInHere } from '@/link/test-household'
import { setActiveBook } from '@/storage/active-book'
import { outlast } from './outlast'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

const typed = () => outlast('new account', () => ({ name: '' }))

test('what was typed stays for its person and its book, and nobody else finds it', async () => {
  typed().name = '零钱'
  expect(typed()).toEqual({ name: '零钱' })
  setActiveBook('book-2')
  expect(typed()).toEqual({ name: '' })
  typed().name = '東京'
  // The book stays the same here, so only the change of person can empty the name.
  await signInHere({ userId: 'user-2', bookId: 'book-2', token: 'token-2' })
  expect(typed()).toEqual({ name: '' })
})
