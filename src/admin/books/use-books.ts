import { computed, inject, provide, watch, type InjectionKey } from 'vue'
import { ask } from '@/link/requests/ask'
import { useGuarded } from '../privacy/use-guarded'
import { useNavigation } from '../use-navigation'
import { ALL_BOOKS, useBookChoice } from './use-book-choice'

const BOOKS: InjectionKey<ReturnType<typeof readBooks>> = Symbol('the books of the server')

/** All books of the server, and what is known of the chosen one. */
export const useBooks = () => inject(BOOKS)!

/** For the frame around the pages: the books are known for as long as the operator is signed in. */
export const provideBooks = () => provide(BOOKS, readBooks())

function readBooks() {
  const { selectedBook, selectedBookId } = useBookChoice()
  const asked = useGuarded((signal) =>
    ask('GET /api/admin/books', { query: {} }, '获取账本列表失败', { signal }),
  )
  const booksList = computed(() => asked.answer.value?.data)
  const selectedBookInfo = computed(() => booksList.value?.find(({ id }) => id === selectedBookId.value))

  // The header tells how many records the chosen one has.
  watch(useNavigation().openings, () => asked.again())
  // A book that is gone can't be looked at any more.
  watch(booksList, (books) => {
    if (books && !selectedBookInfo.value) selectedBook.value = ALL_BOOKS
  })

  return { booksList, selectedBookInfo, failure: asked.failure, loadBooks: asked.again }
}
