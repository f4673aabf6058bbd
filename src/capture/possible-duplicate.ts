import { entryTypeOf } from '@/ledger/capture/capture'
import { sharesCaptureReference } from '@/ledger/capture/evidence'
import { daysAround, isRecordNear, isSameMoney, isTimeNear } from '@/ledger/capture/same-payment'
import { DAY_MS, monthOf } from '@/ledger/dates'
import { captureActiveKeyPrefix } from '@/storage/store/meta-keys'
import { readRecordsOf } from '@/storage/views'
import { requireLedger, withCaptures } from './capture-store'
import { localAutomationEvents, setAutomationState } from './captures'
import { capturesIn } from './kept-captures'
import type { AutomationCapture } from './types'

const NEAR_MS = 120_000

/**
 * Whether something like this payment was booked just before or after it. What was booked by itself counts also when
 * somebody has taken it back: a later notice of it must not bring it in again.
 */
export async function isPossibleDuplicateCapture(capture: AutomationCapture): Promise<boolean> {
  if (hasRecordNear(capture)) return true
  const families = daysAround(capture, NEAR_MS).map((day) => captureActiveKeyPrefix(capture.book_id, day))
  const booked = await withCaptures(requireLedger(capture), 'readonly', (meta) => capturesIn(meta, families))
  return booked.some((other) => mayBeOne(capture, other))
}

export function hasRecordNear(capture: AutomationCapture): boolean {
  // What was typed abroad bears the day that it was there.
  const months = new Set(daysAround(capture, DAY_MS).map(monthOf))
  return [...months].flatMap(readRecordsOf).some((row) => isRecordNear(row, capture, NEAR_MS))
}

/** Once a payment is booked, whoever finds another notice of it in the inbox must not take it for a second one. */
export async function doubtOtherNotices(booked: AutomationCapture) {
  for (const other of await localAutomationEvents()) {
    if (other.state !== 'PENDING' || !mayBeOne(other, booked)) continue
    await setAutomationState(other, 'PENDING', { reason: 'possible_duplicate', automatic: true })
  }
}

const mayBeOne = (one: AutomationCapture, other: AutomationCapture) =>
  one.currency === other.currency &&
  entryTypeOf(one.kind) === entryTypeOf(other.kind) &&
  isSameMoney(one, other) &&
  // The clock of the phone may have been set in between.
  (isTimeNear(one, other, NEAR_MS) || sharesCaptureReference(one, other))
