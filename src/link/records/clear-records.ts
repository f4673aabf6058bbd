import { Failure } from '@/base/failure'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity } from '@/storage/identity'
import { listOutbox } from '@/storage/outbox'
import { assertSameBook } from '../books/same-book'
import { verifyUserPassword } from '../login/sign-in'
import { ask } from '../requests/ask'
import { LONGEST_WAIT } from '../requests/request'
import { pullDeltaChanges } from '../sync/pull-changes'
import { syncNow } from '../sync/sync-engine'

const lastPhone = () => localStorage.getItem('cq_last_phone') ?? ''

export const clearAllTransactions = (password: string, username = lastPhone()) =>
  ask(
    'POST /api/transactions/action/clear-all',
    { book_id: getActiveBookId(), body: { password, username } },
    '清空失败',
    { patience: LONGEST_WAIT },
  )

/**
 * Clears the active book on the server and here, and gives what the server says. Changes that wait on this device would
 * bring records back to life, so they have to be settled before.
 */
export async function clearRecords(password: string, username?: string): Promise<string> {
  const identity = captureIdentity()
  await verifyUserPassword(password, username)
  await syncNow()
  assertSameBook(identity)
  if (listOutbox().some(({ book_id }) => book_id === identity.bookId)) {
    throw new Failure('这个账本还有没同步或待核对的改动。请先处理好它们，再来清空。')
  }
  const { message } = await clearAllTransactions(password, username)
  await bringDeletions()
  assertSameBook(identity)
  return message
}

/** One look brings so many changes and no more. */
async function bringDeletions() {
  for (;;) {
    const { completed, count } = await pullDeltaChanges()
    if (completed) return
    if (!count) throw new Failure('云端已经清空，但本机还没有收到全部删除。网络恢复后会自动补上。')
  }
}
