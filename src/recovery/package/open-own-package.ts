import { Failure } from '@/base/failure'
import { assertSameBook } from '@/link/books/same-book'
import { captureIdentity } from '@/storage/identity'
import { readRecoveryPackage } from './kept-packages'

export interface OwnerRefusals {
  signedOut: string
  foreign: string
  /** Ends the work when the person has gone elsewhere meanwhile. */
  switched: string
}

/** A kept package, for the person whose ledger it holds. `current` hands on what comes for the book that is active now. */
export async function openOwnPackage(packageId: string, { signedOut, foreign, switched }: OwnerRefusals) {
  const identity = captureIdentity()
  if (identity.userId === 'guest' || !identity.bookId) throw new Failure(signedOut)

  const current = async <T>(question: Promise<T>): Promise<T> => {
    const answer = await question
    assertSameBook(identity, switched)
    return answer
  }
  const opened = await current(readRecoveryPackage(packageId))
  if (opened.user_key !== identity.userId) throw new Failure(foreign)
  return { ...opened, identity, current }
}
