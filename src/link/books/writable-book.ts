import { Failure } from '@/base/failure'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import { ensureBookReady } from './books'

/** Waits until there is a book, and its ledger in memory. */
export async function openLedger(switched = '账号或账本已切换'): Promise<SessionIdentity> {
  const asked = captureIdentity()
  await ensureBookReady()
  await ensureRepositoryReady()
  // Without a book at first, the one chosen meanwhile is no switch.
  if (!isIdentityCurrent(asked, Boolean(asked.bookId))) throw new Failure(switched)
  return captureIdentity()
}

/** Every change of records passes here. */
export async function requireWritableBook(expectedBookId?: string): Promise<SessionIdentity> {
  const identity = await openLedger()
  if (!identity.bookId) throw new Failure('请先登录并选择账本')
  if (expectedBookId && expectedBookId !== identity.bookId) throw new Failure('账本已切换，原操作保留待处理')
  return identity
}
