import { Failure } from '@/base/failure'
import { getUserKey } from '@/platform/app-storage'
import { withPageLock } from '@/platform/page-lock'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity } from '@/storage/identity'
import { getSyncCursor } from '@/storage/intake'
import { readPast, rememberedPast, rememberPast } from '@/storage/past'
import { ask } from '../requests/ask'
import { heedRefusal, showSyncState } from './sync-status'

// When the server's data came back from an older backup, it has lost a part of its past, and the devices bring it back. Before
// anything of a book is sent or taken in, a device makes sure that it and the server mean the same past.

/** For a device that was last in step when servers had no pasts yet: they may have lost something since. */
const NO_PAST = 'none'

/** By book, the past under which its changes may go, though its owner has to turn to it before all is agreed. */
const agreedToSend = new Map<string, string>()

const nameOf = (bookId: string) => `past:${getUserKey()}:${bookId}`

/**
 * Makes sure of it for the `past` that a reply names: only a new one is a reason to ask. A server that is older than the
 * application names none.
 */
export async function agreeOnPast(bookId: string, past?: string) {
  const isActive = bookId === getActiveBookId()
  const agreed = [rememberedPast(bookId), isActive ? undefined : agreedToSend.get(nameOf(bookId))]
  if (past && !agreed.includes(past)) await withPageLock(nameOf(bookId), () => agree(bookId, past))
}

/** Those of the books whose changes may go. The others wait, as those of somebody whom the server no longer knows there. */
export async function listAgreedBooks(bookIds: string[], past?: string): Promise<string[]> {
  const agreed: string[] = []
  for (const bookId of bookIds) {
    const isAgreed = await agreeOnPast(bookId, past).then(
      () => true,
      (error) => console.warn('[SyncEngine] 账本尚未与云端核对，改动先留在本机:', error),
    )
    if (isAgreed) agreed.push(bookId)
  }
  return agreed
}

async function agree(bookId: string, past: string) {
  const known = await readPast(bookId)
  // Another page was faster.
  if (known === past) return
  // Whoever is new to the book can have seen nothing that is lost.
  if (!known && !getSyncCursor(bookId)) return rememberPast(bookId, past)
  const present = await heedRefusal(bookId, agreeWithServer(bookId, known ?? NO_PAST))
  // The server may have gone back after that reply: what it tells, or has taken, may be lost.
  if (present !== past) throw new Failure('云端刚刚重新启动，请稍后重试')
}

/** Gives the past that the server has now. */
async function agreeWithServer(bookId: string, known: string): Promise<string> {
  const identity = captureIdentity()
  const answer = await ask('GET /api/sync/past', { book_id: bookId, query: { known } }, '云端暂时无法核对')
  if (!answer.is_known) {
    showSyncState('syncing')
    // Servers seldom lose anything: nobody waits for this with the first page.
    const { bringBack, takeAnew } = await import('./bring-back')
    await bringBack(bookId, answer.capabilities)
    if (bookId !== identity.bookId) {
      agreedToSend.set(nameOf(bookId), answer.past)
      return answer.past
    }
    await takeAnew(identity)
  }
  await rememberPast(bookId, answer.past)
  return answer.past
}
