import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'

/** Refuses what is no plain new income or expense. A lenient look lets batches, receipt items and any source pass. */
export function assertResumableCreate(
  _event: OutboxEvent,
  _bookId: string,
  _currency: string,
  _isLenient = false,
) {
  throw new Failure('接续规则尚未写好')
}
