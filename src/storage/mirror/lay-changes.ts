import type { ProjectionIntent } from '@/ledger/checkpoint'
import { postingDirection } from '@/ledger/projection/posting-direction'
import type { DeltaChange } from '@/protocol/feed'
import { checkpointKey, intentKey, wholeSeqKey } from '../store/meta-keys'
import type { StoredCheckpoint } from '../store/meta-values'
import type { StoreTransaction } from '../store/store-transaction'
import { isDeletion } from './delta-change'

/** When more arrive at once, the next checkpoint is quicker. */
const MOST_LAID = 100

/**
 * Lays records that the feed brings over the checkpoint, as it is done with those made here. After any other change only
 * a newer checkpoint will do. `news` are the changes after the cursor, in order.
 */
export async function layOverCheckpoint(
  transaction: StoreTransaction,
  bookId: string,
  news: DeltaChange[],
  cursor: number,
  latestSeq: number,
) {
  if (latestSeq <= cursor) return
  const { meta } = transaction
  const [checkpoint, wholeSeq] = await Promise.all([
    meta.value(checkpointKey(bookId)),
    meta.value(wholeSeqKey(bookId)),
  ])
  const isLaid = checkpoint && (await lay(transaction, checkpoint, news, latestSeq))
  if (!isLaid) meta.set(wholeSeqKey(bookId), latestSeq)
  else if (wholeSeq === undefined) meta.set(wholeSeqKey(bookId), cursor)
}

async function lay(
  { meta }: StoreTransaction,
  { book_id, seq: heldSeq, currency }: StoredCheckpoint,
  news: DeltaChange[],
  latestSeq: number,
): Promise<boolean> {
  const isHeld = ({ seq }: DeltaChange) => seq <= heldSeq
  // A server whose data came back from a backup goes on with a later number, and nobody knows what it has lost.
  const isTold = latestSeq <= Math.max(heldSeq, news.at(-1)?.seq ?? 0)
  if (!isTold || news.length > MOST_LAID) return false
  if (!news.every((change) => isHeld(change) || isExact(change, currency))) return false

  const records = news.filter(({ entity_type }) => entity_type === 'transaction')
  const newest = [...new Map(records.map((change) => [change.entity_id, change])).values()]
  const keys = newest.map(({ entity_id }) => intentKey(book_id, 'transaction', entity_id))
  const intents = await Promise.all(keys.map((key) => meta.value(key)))
  const isWaiting = (index: number) => intents[index] !== undefined && !intents[index].acked
  // Should the waiting change be refused, nothing would be left of this one.
  if (newest.some((change, index) => !isHeld(change) && isWaiting(index))) return false

  for (const [index, change] of newest.entries()) {
    if (!isHeld(change)) meta.set(keys[index]!, intentOf(change, book_id))
    else if (intents[index]?.acked) meta.delete(keys[index]!)
  }
  return true
}

/** Whether the device can tell to the cent what the change means for the balances. */
function isExact(change: DeltaChange, currency: string): boolean {
  const { entity_type, payload } = change
  if (entity_type === 'member') return true
  if (entity_type !== 'transaction') return false
  if (isDeletion(change)) return true
  const hasAmount = Number.isSafeInteger(payload?.amount_minor) && payload.amount_minor > 0
  return hasAmount && payload.currency === currency && postingDirection(payload) !== 0
}

function intentOf(change: DeltaChange, bookId: string): ProjectionIntent {
  const { entity_id: id, seq, payload } = change
  const row = isDeletion(change) ? null : { ...payload, id, book_id: bookId }
  return { kind: 'transaction', id, row, sync_id: `seq:${seq}`, acked: true, seq }
}
