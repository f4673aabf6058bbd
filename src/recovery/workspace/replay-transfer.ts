import type { TransactionRow } from '@/ledger/types'
import type { RecordEvent } from '@/storage/changes/outbox-order'
import {
  assertTransferLegs,
  assertWholeTransfer,
  replayTransferLegs,
} from '@/storage/claims/chains/transfer-legs'

/** The legs of one transfer or settlement after these changes, in order. None are left when it was deleted. */
export function replayWorkspaceTransfer(
  events: RecordEvent[],
  before: TransactionRow[],
  bookId: string,
  currency: string,
): TransactionRow[] {
  if (before.length) assertTransferLegs(before, bookId, currency)
  for (const event of events) assertWholeTransfer(event, bookId, currency)
  const after = replayTransferLegs(events, before)
  if (after.length) assertTransferLegs(after, bookId, currency)
  return after
}
