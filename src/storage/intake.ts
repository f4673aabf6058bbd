import { Failure } from '@/base/failure'
import type { AccountRow, CategoryRow, MetadataKind, TransactionRow } from '@/ledger/types'
import { storedUserId } from '@/platform/app-storage'
import type { DeltaChange } from '@/protocol/feed'
import { getActiveBookId } from './active-book'
import { captureIdentity, isIdentityCurrent } from './identity'
import { applyDelta } from './mirror/delta'
import { cacheEntryRows, cacheRows } from './mirror/server-mirror'
import { ensureSession, runInSessionQueue } from './session'
import { deltaCursor } from './session-memory'
import { announceMetadata, broadcastSyncMessage } from './sync-bus'
import { getMetadataRevision } from './views'

/** The last change of the server that this device has taken in. */
export const getSyncCursor = (bookId = getActiveBookId()): number =>
  storedUserId() ? deltaCursor(ensureSession(), bookId) : 0

/** Takes in one page of the server's changes and tells how many were news. Its last sequence becomes the cursor. */
export async function applyDeltaPage(
  changes: DeltaChange[],
  latestSeq?: number,
  bookId = getActiveBookId(),
): Promise<number> {
  const seq = latestSeq ?? Math.max(getSyncCursor(bookId), ...changes.map((change) => change.seq))
  return runInSessionQueue(
    (store) => applyDelta(store, bookId, changes, seq),
    (touched, count) => {
      if (changes.some(({ entity_type }) => entity_type === 'category' || entity_type === 'account')) {
        announceMetadata(bookId)
      }
      broadcastSyncMessage('delta_applied', { book_id: bookId, latest_seq: seq, count, ...touched })
    },
  )
}

/**
 * Keeps records that the server listed, except where a newer state or a waiting change stands here. `wasDownloaded` tells
 * whether the whole book was here when they were asked for.
 */
export async function cacheServerRows(
  rows: TransactionRow[],
  bookId = getActiveBookId(),
  wasDownloaded = true,
) {
  await runInSessionQueue((store) => cacheRows(store, bookId, rows, wasDownloaded))
}

/**
 * Keeps the server's list, unless the one held here has changed since `revision`, which was read before asking. Tells whether
 * it did.
 */
export async function cacheEntryMetadata(
  kind: MetadataKind,
  rows: (CategoryRow | AccountRow)[],
  revision = getMetadataRevision(kind),
  observedSeq?: number,
): Promise<boolean> {
  const identity = captureIdentity()
  const guard = () => {
    if (!isIdentityCurrent(identity)) throw new Failure('账本已切换，取消旧资料响应')
  }
  return runInSessionQueue((store) =>
    cacheEntryRows(store, identity.bookId, kind, rows, revision, guard, observedSeq),
  )
}
