/*
 * Checks that an open list of books reads its figures again once a sync is announced.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { announce } from '@/platform/events'
import BooksModal from './BooksModal.vue'

test('the figures of the books follow what is recorded while they are looked at', async () => {
  emptyDevice()
  await signInHere()
  let transaction_count = 7
  const book = { id: 'book-1', name: '日常', currency: 'CNY', total_expense: 12 }
  // The answer is a function, so each request sees the count of that moment: first 7, then 8.
  answerRequests({ 'GET /api/books': () => [{ ...book, transaction_count }] })
  const page = mount(BooksModal)
  await until(() => page.text().includes('共 7 笔明细'))
  transaction_count = 8
  announce('sync:completed', { user_id: 'user-1' })
  await until(() => page.text().includes('共 8 笔明细'))
  // The new answer replaces the row instead of adding a second.
  expect(page.findAll('li')).toHaveLength(1)
  page.unmount()
})
