import { offlineClaimState, type LocalBookState } from '@/storage/conflicts/book-state'
import { withSessionStore } from '@/storage/session'
import { refreshFinancialCheckpoint } from '../figures/financial-projection'

/** A book as this device holds it, at rest: after the first sync the server's sums are still on their way. */
export async function loadOfflineClaimState(bookId: string): Promise<LocalBookState> {
  await refreshFinancialCheckpoint().catch(() => {})
  return withSessionStore((store) => offlineClaimState(store, bookId))
}
