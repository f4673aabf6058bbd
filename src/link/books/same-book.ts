import { Failure } from '@/base/failure'
import { isIdentityCurrent, type SessionIdentity } from '@/storage/identity'

/** After a wait: ends the work when the user, the login or the book is no longer the one that it was begun for. */
export function assertSameBook(begunFor: SessionIdentity, sentence = '账号或账本已切换') {
  if (!isIdentityCurrent(begunFor)) throw new Failure(sentence)
}
