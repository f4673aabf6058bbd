import { computed, shallowRef } from 'vue'
import type { AdminBookSummary } from '@/protocol/console/books'
import { kept } from '../kept'

export type BookChoice = Pick<AdminBookSummary, 'id' | 'name'>

export const ALL_BOOKS: BookChoice = { id: 'all', name: '全平台中控 (全部账本)' }

/** Which book the pages look at. Requests name it by `askedBook`, which is nothing for all books. */
export const useBookChoice = kept(() => {
  const selectedBook = shallowRef(ALL_BOOKS)
  const selectedBookId = computed(() => selectedBook.value.id)
  const isAllBooks = computed(() => selectedBookId.value === ALL_BOOKS.id)
  const askedBook = computed(() => (isAllBooks.value ? undefined : selectedBookId.value))
  return { selectedBook, selectedBookId, isAllBooks, askedBook }
})
