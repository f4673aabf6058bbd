import { appStorage, getUserKey } from '@/platform/app-storage'
import { getActiveBookId, getBookGeneration } from './active-book'
import { getSessionGeneration } from './session'

/** Who asked, and for which book: taken before a wait and checked after it, so that a late result is dropped. */
export interface SessionIdentity {
  userId: string
  token: string
  bookId: string
  generation: number
  bookGeneration: number
}

/** What someone types belongs to a person and a book, whatever becomes of the login meanwhile. */
export const captureOwner = () => ({ userId: getUserKey(), bookId: getActiveBookId() })

export const captureIdentity = (): SessionIdentity => ({
  userId: getUserKey(),
  token: appStorage.getItem('cq_token') ?? '',
  bookId: getActiveBookId(),
  generation: getSessionGeneration(),
  bookGeneration: getBookGeneration(),
})

export function isIdentityCurrent(identity: SessionIdentity, checkBook = true): boolean {
  const now = captureIdentity()
  const sameLogin =
    identity.userId === now.userId && identity.token === now.token && identity.generation === now.generation
  const sameBook = identity.bookId === now.bookId && identity.bookGeneration === now.bookGeneration
  return sameLogin && (sameBook || !checkBook)
}
