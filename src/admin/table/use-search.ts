import { onScopeDispose, shallowRef } from 'vue'
import { createDisposables } from '@/platform/disposables'

/** After the last key. */
const TYPING_ENDS = 300

/**
 * What a list is asked for. `read` gives it as it is chosen and typed by now, which counts only once it is searched for:
 * whoever turns to the next page finds more of the same.
 */
export function useSearch<Filters extends object>(read: () => Filters, firstPage = 1) {
  const question = shallowRef({ ...read(), page: firstPage })
  const { timeout, dispose } = createDisposables()
  let typing: ReturnType<typeof timeout>
  onScopeDispose(dispose)

  function search() {
    clearTimeout(typing)
    question.value = { ...read(), page: 1 }
  }

  function searchSoon() {
    clearTimeout(typing)
    typing = timeout(search, TYPING_ENDS)
  }

  const turnTo = (page: number) => (question.value = { ...question.value, page })

  return { question, search, searchSoon, turnTo }
}
