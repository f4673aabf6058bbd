import { Failure } from '@/base/failure'
import { activeBookKey, storedUserId } from '@/platform/app-storage'
import { announce } from '@/platform/events'
import { tellChange } from './live'

let generation = 0

/** Rises with every change of the active book. */
export const getBookGeneration = () => generation

/** The book that this device shows and records into, or the empty text. */
export function getActiveBookId(): string {
  const userId = storedUserId()
  return userId && (localStorage.getItem(activeBookKey(userId)) ?? '')
}

export function setActiveBook(bookId: string) {
  const userId = storedUserId()
  if (!userId || !bookId || bookId === 'default') throw new Failure('请联网选择有效账本后再记账')
  if (bookId === getActiveBookId()) return
  localStorage.setItem(activeBookKey(userId), bookId)
  bookChanged()
}

/** From now on there is none, until the next list of books tells of one. */
export function forgetActiveBook() {
  localStorage.removeItem(activeBookKey(storedUserId()))
  bookChanged()
}

/** Follows the choice that another page has stored under `key`. */
export function followActiveBook(key: string) {
  const userId = storedUserId()
  if (userId && key === activeBookKey(userId)) bookChanged()
}

function bookChanged() {
  generation++
  tellChange()
  announce('sync:book_changed', { user_id: storedUserId(), book_id: getActiveBookId() })
}
