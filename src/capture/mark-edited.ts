import { withdrawLink } from '@/ledger/capture/capture'
import { daysAround } from '@/ledger/capture/same-payment'
import type { TransactionRow } from '@/ledger/types'
import type { RecordEvent } from '@/storage/changes/outbox-order'
import { captureCandidateKeyPrefix, captureKey } from '@/storage/store/meta-keys'
import type { StoreTransaction } from '@/storage/store/store-transaction'
import { capturesIn, putListed } from './kept-captures'

/**
 * Within the transaction that changes a record: the payment that it was made of is a person's from now on. When its amount
 * changed, other notices that were linked to it are no longer known to tell of it.
 */
export async function markEditedAutomationCapture(
  { meta }: StoreTransaction,
  { book_id, payload }: RecordEvent,
  { id, source_type, source_ref, amount_minor }: TransactionRow,
) {
  if (source_type !== 'AUTOMATION_NOTIFICATION' || !source_ref) return
  const key = captureKey(book_id, source_ref)
  const capture = await meta.value(key)
  if (!capture) return
  meta.set(key, { ...capture, user_review_required: true })
  if (payload.amount_minor === amount_minor) return
  const days = daysAround(capture).map((day) => captureCandidateKeyPrefix(book_id, day))
  for (const other of await capturesIn(meta, days)) {
    if (other.state === 'LINKED' && other.linked_transaction_id === id) putListed(meta, withdrawLink(other))
  }
}
