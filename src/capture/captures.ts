import { formatLocalDate } from '@/ledger/calendar'
import { withoutFormerFields } from '@/ledger/capture/capture'
import { automationCaptureDecision, DECISION_VERSION, isAutoPostEligible } from '@/ledger/capture/decision'
import {
  canonicalPaymentApp,
  isCaptureChannelAllowed,
  isSupportedPaymentApp,
} from '@/ledger/capture/payment-apps'
import { Failure } from '@/base/failure'
import { notificationSource } from '@/ledger/record-sources'
import { androidBridge, askShell } from '@/platform/bridges'
import { isIdentityCurrent } from '@/storage/identity'
import {
  captureCandidateKeyPrefix,
  captureKey,
  capturesListedKey,
  keyWithin,
  listedCaptureKey,
} from '@/storage/store/meta-keys'
import type { MetaTable } from '@/storage/store/meta-table'
import { announceInboxChange, requireLedger, withCaptures } from './capture-store'
import { keyOf, pendingMirrorKey, putListed } from './kept-captures'
import type { AutomationCapture, CheckedEvent } from './types'

// What this device keeps of captured payments. Nothing is ever deleted, so that a payment that is told of again is known.

export interface StateChange {
  /** Why a person has to look at it. */
  reason?: string
  /** No person asked for the change. */
  automatic?: boolean
}

/** Keeps a payment, once: the second time it gives what is there. Gives nothing when it isn't ours. */
export async function captureAutomationEvent(event: CheckedEvent): Promise<AutomationCapture | undefined> {
  const identity = requireLedger()
  const { source_package: app, source_event_id: eventId, payment_channel: channel } = event
  const isOurs = event.capture_user_id === identity.userId && event.capture_book_id === identity.bookId
  const isNamed = typeof eventId === 'string' && eventId.length > 0 && eventId.length <= 128
  const isTaken = isSupportedPaymentApp(app) && isCaptureChannelAllowed(app, channel, event.capture_method)
  if (!isOurs || !isNamed || !isTaken) return undefined

  const source = await notificationSource(canonicalPaymentApp(app, channel), eventId)
  const decision = automationCaptureDecision(event)
  const capture: AutomationCapture = {
    ...event,
    ...decision,
    key: captureKey(identity.bookId, source.ref),
    source,
    state: 'PENDING',
    user_id: identity.userId,
    book_id: identity.bookId,
    capture_decision_version: DECISION_VERSION,
    capture_review_reason: decision.review_reason,
    original_auto_post_eligible: event.capture_mode === 'silent' && !decision.requires_review,
    user_review_required: false,
  }
  if (!isIdentityCurrent(identity)) return undefined
  const kept = await withCaptures(identity, 'readwrite', (meta) => keepOnce(meta, capture))
  if (!isIdentityCurrent(identity)) return undefined
  askShell(() => androidBridge()?.ackCapturedEvent?.(app, eventId, identity.userId, identity.bookId))
  // What can be booked in a moment would only flash up in the inbox.
  if (kept === capture && !isAutoPostEligible(capture)) announceInboxChange()
  return kept
}

/** What waits for the user, and what they ignored, in the current book. */
export async function localAutomationEvents(): Promise<AutomationCapture[]> {
  const identity = requireLedger()
  const { bookId } = identity
  const listed = await withCaptures(identity, 'readonly', async (meta) => {
    const [isComplete, captures] = await Promise.all([
      meta.value(capturesListedKey(bookId)),
      meta.family(listedCaptureKey(bookId)),
    ])
    return isComplete && captures
  })
  const captures = listed || (await withCaptures(identity, 'readwrite', (meta) => listAll(meta, bookId)))
  return isIdentityCurrent(identity) ? captures.filter(isOpen) : []
}

/**
 * Lets a payment wait for a person, or be ignored. Gives it as it is kept then: what happens by itself never undoes what a
 * person, or another page, has done with it meanwhile.
 */
export async function setAutomationState(
  capture: AutomationCapture,
  state: 'PENDING' | 'IGNORED',
  { reason, automatic = false }: StateChange = {},
): Promise<AutomationCapture> {
  const identity = requireLedger(capture)
  const kept = await withCaptures(identity, 'readwrite', async (meta) => {
    const stored = await meta.value(keyOf(capture))
    if (!stored) throw new Failure('本机来源事件不存在')
    if (automatic && stored.state !== 'PENDING') return stored
    assertOpen(stored)
    const isReviewed = !automatic || state === 'IGNORED'
    const changed = {
      ...(isReviewed ? withoutFormerFields(stored) : stored),
      state,
      ...(reason && { requires_review: true, review_reason: reason }),
      user_review_required: isReviewed || stored.user_review_required,
    }
    putListed(meta, changed)
    return changed
  })
  announceInboxChange()
  return kept
}

/** Takes a payment out of the inbox for good. */
export async function dismissAutomationEvent(capture: AutomationCapture) {
  await withCaptures(requireLedger(capture), 'readwrite', async (meta) => {
    const stored = await meta.value(keyOf(capture))
    if (stored) assertOpen(stored)
    meta.delete(pendingMirrorKey(capture))
    if (stored) ignore(meta, stored)
  })
  announceInboxChange()
}

/** Empties the inbox, or only what was ignored. Gives the number. */
export async function clearAllAutomationInbox(scope: 'all' | 'ignored' = 'all'): Promise<number> {
  const identity = requireLedger()
  const count = await withCaptures(identity, 'readwrite', async (meta) => {
    const listed = await meta.family(listedCaptureKey(identity.bookId))
    const leaving = listed.filter(
      ({ state }) => state === 'IGNORED' || (state === 'PENDING' && scope === 'all'),
    )
    const stored = await Promise.all(leaving.map((capture) => meta.value(keyOf(capture))))
    for (const capture of leaving) meta.delete(pendingMirrorKey(capture))
    for (const capture of stored) if (capture && isOpen(capture)) ignore(meta, capture)
    return leaving.length
  })
  announceInboxChange()
  return count
}

async function keepOnce(meta: MetaTable, capture: AutomationCapture): Promise<AutomationCapture> {
  const stored = await meta.value(keyOf(capture))
  if (stored) return stored
  putListed(meta, capture)
  if (capture.kind === 'EXPENSE') {
    const family = captureCandidateKeyPrefix(capture.book_id, formatLocalDate(capture.occurred_at_epoch_ms))
    meta.set(keyWithin(family, capture.source.ref), { capture_key: keyOf(capture) })
  }
  return capture
}

/** Lists what earlier versions kept without a list. */
async function listAll(meta: MetaTable, bookId: string): Promise<AutomationCapture[]> {
  const captures = (await meta.family(captureKey(bookId))).filter(isOpen)
  for (const capture of captures) meta.set(pendingMirrorKey(capture), capture)
  meta.set(capturesListedKey(bookId), 1)
  return captures
}

const ignore = (meta: MetaTable, capture: AutomationCapture) =>
  meta.set(keyOf(capture), { ...capture, state: 'IGNORED', user_review_required: true })

const isOpen = ({ state }: AutomationCapture) => state === 'PENDING' || state === 'IGNORED'

function assertOpen(capture: AutomationCapture) {
  if (!isOpen(capture)) throw new Failure('这笔动账已入账或已归并，请到账单中处理')
}
