import { Failure } from '@/base/failure'
import { announce } from '@/platform/events'
import { captureIdentity, type SessionIdentity } from '@/storage/identity'
import type { MetaTable } from '@/storage/store/meta-table'
import { LocalStore } from '@/storage/store/store'
import type { AutomationCapture } from './types'

/** Who has which book open. A capture that is worked on must be theirs. */
export function requireLedger(capture?: AutomationCapture): SessionIdentity {
  const identity = captureIdentity()
  const { userId, bookId } = identity
  if (userId === 'guest' || !bookId) throw new Failure('请先打开本机账本')
  if (capture && !isOwnedBy(capture, identity)) throw new Failure('账号或账本已切换')
  return identity
}

export const isOwnedBy = ({ user_id, book_id }: AutomationCapture, { userId, bookId }: SessionIdentity) =>
  user_id === userId && book_id === bookId

/** Works on captures in one transaction, beside the session: a payment is kept at once, whatever the session does. */
export async function withCaptures<T>(
  { userId }: SessionIdentity,
  mode: 'readonly' | 'readwrite',
  work: (meta: MetaTable) => Promise<T>,
): Promise<T> {
  const store = new LocalStore(userId)
  try {
    return await store.trackedTransaction(['meta'], mode, ({ meta }) => work(meta))
  } finally {
    await store.close()
  }
}

export const announceInboxChange = () => announce('automation:inbox-changed')
