import { announce } from '@/platform/events'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { leaveBook, type Unsent } from '@/storage/leave-book'
import { removeCopiesOf } from '../copies/scoped-keys'
import { shareInFlight } from '../requests/share-in-flight'
import { turnFromBook, unlistBook } from './books'

/** What a person reads about a book that is gone from their device, with what the server has not confirmed. */
export interface LeftBook extends Unsent {
  name: string
}

/** Takes a book whose member the person no longer is from this device, and tells them. Several refusals can say it at once. */
export const leaveBookHere = (bookId: string): Promise<void> =>
  shareInFlight(`leave:${captureIdentity().userId}:${bookId}`, async () => {
    const left = await removeBookHere(bookId)
    if (left) announce('books:left', left)
  })

/** Gives nothing when the book had gone before. */
export async function removeBookHere(bookId: string): Promise<LeftBook | undefined> {
  const identity = captureIdentity()
  // First of all, so that whatever is on its way for the book is dropped when it arrives.
  turnFromBook(bookId)
  const unsent = await leaveBook(bookId)
  if (!isIdentityCurrent(identity, false)) return undefined
  const book = unlistBook(bookId)
  removeCopiesOf(bookId)
  announce('books:updated')
  return book || unsent.changes ? { name: book?.name ?? '', ...unsent } : undefined
}
