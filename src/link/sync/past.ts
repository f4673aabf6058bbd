import { Failure } from '@/base/failure'
import { getUserKey } from '@/platform/app-storage'
import { withPageLock } from '@/platform/page-lock'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity } from '@/storage/identity'
import { getSyncCursor } from '@/storage/intake'
import { readPast, rememberedPast, rememberPast } from '@/storage/past'
import { getCachedBooks } from '../books/books'
import { ask } from '../requests/ask'
import { heedRefusal, showSyncState, useSyncStatus } from './sync-status'

// When the server's data came back from an older backup, it has lost a part of its past, and the devices bring it back. Before
// anything of a book is sent or taken in, a device makes sure that it and the server mean the same past.

/** For a device that was last in step when servers had no pasts yet: they may have lost something since. */
const NO_PAST = 'none'

/**
 * Stands before the past under which the server got back what it had lost of a closed book: the device has yet to take the book
 * anew, once its owner turns to it.
 */
const BROUGHT_BACK = 'brought-back:'

const isOpen = (bookId: string) => bookId === getActiveBookId()

/** What the server has lost, it lacks in the other books, too, and this device may be gone before somebody opens those. */
let others: Promise<unknown> | undefined

/**
 * Makes sure of it for the `past` that a reply names: only a new one is a reason to ask. A server that is older than the
 * application names none.
 */
export async function agreeOnPast(bookId: string, past?: string) {
  if (!past) return
  try {
    if (isInStep(bookId, past, rememberedPast(bookId))) return
    await withPageLock(`past:${getUserKey()}:${bookId}`, () => agree(bookId, past))
  } finally {
    if (isOpen(bookId)) {
      others ??= listAgreedBooks(heldBeside(bookId), past).finally(() => (others = undefined))
    }
  }
}

const isInStep = (bookId: string, past: string, known?: string) =>
  known === past || (known === BROUGHT_BACK + past && !isOpen(bookId))

/** The other books of which this device has seen anything. One that was refused is asked about again when it is opened. */
function heldBeside(bookId: string): string[] {
  const { refusals } = useSyncStatus()
  const ids = getCachedBooks().map(({ id }) => id)
  return ids.filter((id) => id !== bookId && getSyncCursor(id) && !refusals.value[id])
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
  if (isInStep(bookId, past, known)) return
  // Whoever is new to the book can have seen nothing that is lost.
  if (!known && !getSyncCursor(bookId)) return rememberPast(bookId, past)
  const present = await heedRefusal(bookId, agreeWithServer(bookId, known ?? NO_PAST))
  // The server may have gone back after that reply: what it tells, or has taken, may be lost.
  if (present !== past) throw new Failure('云端刚刚重新启动，请稍后重试')
}

/** Gives the past that the server has now. */
async function agreeWithServer(bookId: string, remembered: string): Promise<string> {
  const identity = captureIdentity()
  const isActive = bookId === identity.bookId
  const known = remembered.replace(BROUGHT_BACK, '')
  const answer = await ask('GET /api/sync/past', { book_id: bookId, query: { known } }, '云端暂时无法核对')
  const { past, is_known, capabilities } = answer
  if (is_known && known === remembered) {
    await rememberPast(bookId, past)
    return past
  }
  if (isActive) showSyncState('syncing')
  // Servers seldom lose anything: nobody waits for this with the first page.
  const { bringBack, takeAnew } = await import('./bring-back')
  if (!is_known) await bringBack(bookId, capabilities)
  if (isActive) await takeAnew(identity)
  await rememberPast(bookId, isActive ? past : BROUGHT_BACK + past)
  return past
}
