import { listUnansweredBooks, reconcileStaleDispatch, type StatusQuestion } from '@/storage/delivery'
import { fetchMutationStatus } from './sync-requests'

/** Asks what became of changes whose answer never came. They are sent for all books at once, so it can be missing for any. */
export async function settleUnanswered(bookId: string) {
  await reconcileStaleDispatch(bookId, askStatus)
  for (const other of listUnansweredBooks().filter((id) => id !== bookId)) {
    // Whoever has left a shared book is told nothing about it, and goes on with the others.
    await reconcileStaleDispatch(other, askStatus).catch((error) => {
      console.warn('[SyncEngine] 其他账本的发送结果仍待确认:', error)
    })
  }
}

const askStatus: StatusQuestion = (bookId, events) => fetchMutationStatus(bookId, events)
