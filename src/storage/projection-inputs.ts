import type { ProjectionInputs, ProjectionIntent } from '@/ledger/checkpoint'
import { getActiveBookId } from './active-book'
import { neededCheckpointSeq } from './mirror/required-seq'
import { ensureSession } from './session'
import { deltaCursor, metadataFamily } from './session-memory'
import { checkpointKey, entryCacheKey, intentKey, requiredSeqKey, wholeSeqKey } from './store/meta-keys'

/** The local changes to lay over the server's last sum of a book, and how new that sum must be. */
export function getProjectionInputs(bookId = getActiveBookId()): ProjectionInputs {
  const session = ensureSession()
  const { metadata } = session
  const intents: ProjectionIntent[] = metadataFamily(session, intentKey(bookId))
  const checkpoint = metadata.get(checkpointKey(bookId))
  const settled = intents.filter((intent) => intent.acked)
  const requiredBudgetSeq = metadata.get(requiredSeqKey(bookId)) ?? 0
  return {
    intents,
    events: session.outbox.filter((event) => event.book_id === bookId),
    checkpointId: checkpoint?.snapshot_id,
    requiredSeq: neededCheckpointSeq({
      checkpoint,
      cursor: deltaCursor(session, bookId),
      wholeSeq: metadata.get(wholeSeqKey(bookId)),
      requiredSeq: requiredBudgetSeq,
      listedSeq: metadata.get(entryCacheKey(bookId, 'account'))?.observed_seq,
    }),
    requiredBudgetSeq,
    settled: Object.fromEntries(
      settled.map(({ kind, id, sync_id }) => [intentKey(bookId, kind, id), sync_id!]),
    ),
  }
}

/** Names the server's sum that the store holds as the book's newest. */
export const getCheckpointId = (bookId = getActiveBookId()): string | undefined =>
  ensureSession().metadata.get(checkpointKey(bookId))?.snapshot_id
