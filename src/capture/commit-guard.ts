/*
 * Builds the pair of checks that ties a capture to the record made from it. `assert` compares the
 * stored capture with the payment in hand and with the new row; `commit` then gives the booked
 * form of the capture, the key of its pending copy and, for automatic bookings, an index entry.
 * `commit` doesn't repeat the checks, so it relies on `assert` having passed for the same capture.
 */
import { formatLocalDate } from '@/ledger/calendar'
import { withoutFormerFields } from '@/ledger/capture/capture'
import {
  AutomaticCaptureReviewRequired,
  isAutoPostEligible,
  isMetadataOnlyReview,
} from '@/ledger/capture/decision'
import { toMinorUnits } from '@/ledger/money'
import type { TransactionPayload } from '@/ledger/types'
import type { CaptureMutationGuard } from '@/storage/changes/mutate'
import { isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { captureActiveKeyPrefix, keyWithin } from '@/storage/store/meta-keys'
import { isOwnedBy } from './capture-store'
import { keyOf, pendingMirrorKey } from './kept-captures'
import type { AutomationCapture } from './types'

/**
 * Sees to it that a payment is booked once, and only as it stands: within the transaction of its record the capture is
 * read again, and marked as booked.
 */
export function createCaptureMutationGuard(
  capture: AutomationCapture,
  identity: SessionIdentity,
  automatic = true,
): CaptureMutationGuard {
  // Everything is judged on the stored capture, since a person or another page may have changed it
  // after the caller read it. A booking by hand skips only the last condition.
  const mayBeBooked = (stored: AutomationCapture) =>
    isIdentityCurrent(identity) &&
    isOwnedBy(stored, identity) &&
    stored.state === 'PENDING' &&
    (!automatic || needsNobody(stored))

  return {
    key: keyOf(capture),
    assert(found, { payload }) {
      const stored = found as AutomationCapture | undefined
      const isSame =
        stored && isSamePayment(stored, capture) && isRecordOf(stored, payload as TransactionPayload)
      // The error carries the stored capture if there is one, so that whoever catches it sees the
      // present state; otherwise it carries the caller's copy.
      if (!isSame || !mayBeBooked(stored)) throw new AutomaticCaptureReviewRequired(stored ?? capture)
    },
    commit(found, { payload }) {
      const stored = found as AutomationCapture
      const { id, account_id, version = 1 } = payload as TransactionPayload
      // The new fields come after the spread and so win over the stored ones. A review by a person
      // stays on the capture: once true, the flag remains true even if the booking is automatic.
      const value: AutomationCapture = {
        ...withoutFormerFields(stored),
        state: 'COMMITTED',
        transaction_id: id,
        committed_account_id: account_id,
        committed_row_version: version,
        requires_review: false,
        review_reason: '',
        committed_automatically: automatic,
        user_review_required: stored.user_review_required || !automatic,
      }
      // The index groups automatic bookings by book and local day. Bookings by hand get no such
      // entry.
      const family = captureActiveKeyPrefix(value.book_id, formatLocalDate(value.occurred_at_epoch_ms))
      const index = { key: keyWithin(family, value.source.ref), value: { capture_key: keyOf(value) } }
      return { value, pendingKey: pendingMirrorKey(value), ...(automatic && { index }) }
    },
  }
}

/** Whether it can be booked without a person, or lacks nothing but the category and account that were found by now. */
export const needsNobody = (capture: AutomationCapture) =>
  isAutoPostEligible(capture) && (!capture.review_reason || isMetadataOnlyReview(capture))

const isSamePayment = (stored: AutomationCapture, capture: AutomationCapture) =>
  stored.occurred_at_epoch_ms === capture.occurred_at_epoch_ms && stored.kind === capture.kind

/**
 * Amounts are compared in minor units, so the text 25.00 and the number 25 count as equal. The
 * currency has to agree as well.
 */
function isRecordOf({ source, amount, currency }: AutomationCapture, row: TransactionPayload): boolean {
  return (
    source.ref === row.source_ref &&
    currency === row.currency &&
    toMinorUnits(amount, currency) === toMinorUnits(row.amount, row.currency)
  )
}
