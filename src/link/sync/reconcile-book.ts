import { Failure } from '@/base/failure'
import { getActiveBookId } from '@/storage/active-book'
import { runBootstrap } from '@/storage/book-download'
import { reconcileStaleDispatch, reopenUnverifiedConflictReviews } from '@/storage/delivery'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import { isBookDownloaded } from '@/storage/views'
import { refreshBooks } from '../books/books'
import { assertSameBook } from '../books/same-book'
import { getAuthToken } from '../login/credentials'
import { requestKey, shareInFlight } from '../requests/share-in-flight'
import { agreeOnPast } from './past'
import { settleUnanswered } from './settle-unanswered'
import { cancelMutations, fetchBootstrapPage } from './sync-requests'
import { refreshSyncCounts, showSyncState } from './sync-status'

/**
 * Settles what earlier runs left open before anything new is sent: changes whose answer never came, and a first
 * download that was cut off. Those who ask at once for the same user and book share one run.
 */
export function reconcileBookSync(): Promise<void> {
  return shareInFlight(requestKey('reconcile', captureIdentity()), async () => {
    await ensureRepositoryReady()
    const identity = captureIdentity()
    const { bookId } = identity
    if (!bookId) return
    await reopenUnverifiedConflictReviews(bookId)
    if (!isIdentityCurrent(identity) || !getAuthToken()) throw new Failure('云端连接需重新登录，本机仍可记账')
    await settleUnanswered(bookId)
    assertSameBook(identity)
    if (!isBookDownloaded()) showSyncState('syncing')
    await runBootstrap(bookId, async (...asked) => {
      const page = await fetchBootstrapPage(...asked)
      await agreeOnPast(bookId, page.past)
      // The feed goes on behind the download: it would never tell that somebody's rights had changed before.
      if (!page.has_more) await refreshBooks()
      return page
    })
  })
}

/** Gives up changes that were sent a while ago without an answer. The server says which of them it had booked. */
export async function cancelPendingMutations(syncIds: string[]) {
  const result = await reconcileStaleDispatch(getActiveBookId(), cancelMutations, {
    sync_ids: syncIds,
    cancel: true,
  })
  await refreshSyncCounts()
  return result
}
