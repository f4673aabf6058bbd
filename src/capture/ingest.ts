import { hasKnownKind } from '@/ledger/capture/capture'
import { AutomaticCaptureReviewRequired, isMetadataOnlyReview } from '@/ledger/capture/decision'
import { isOwnMoney } from '@/ledger/matching/own-money'
import { getCurrentBookCurrency } from '@/link/books/books'
import { isInFlight, shareInFlight } from '@/link/requests/share-in-flight'
import { withPageLock } from '@/platform/page-lock'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import { announceInboxChange } from './capture-store'
import { captureAutomationEvent, setAutomationState } from './captures'
import { chooseEntry, type EntryChoice } from './choose-entry'
import { confirmAutomationEvent } from './confirm'
import { hasRecordNear, isPossibleDuplicateCapture } from './possible-duplicate'
import { reconcileAutomationRelations } from './relations'
import type { AutomationCapture, AutomationSettings, CaptureEvent, CaptureIngestResult } from './types'
import { checkEvent, isWantedEvent, isWantedPayment } from './wanted-payments'

/** What happened longer ago may have been recorded by hand meanwhile. */
const RECENT_MS = 180_000

/** Ends with the last payment that this page was handed, and never fails. */
let queue: Promise<unknown> = Promise.resolve()

/**
 * The one way for a payment into the ledger: it becomes a record, waits in the inbox, or is none of ours. Each waits for
 * the one before it, since both may tell of the same payment.
 */
export async function ingestAutomationEvent(
  event: CaptureEvent,
  settings: AutomationSettings,
): Promise<CaptureIngestResult> {
  const { userId, bookId } = captureIdentity()
  const name = JSON.stringify(['capture', userId, bookId, event.source_package, event.source_event_id])
  const isRepeated = isInFlight(name)
  const result = await shareInFlight(name, () => inTurn(() => ingest(event, settings)))
  return isRepeated ? { ...result, replayed: true } : result
}

/** Whether a payment waits for nothing but a person: looking at it again would change nothing. */
export function isSettled(capture: AutomationCapture, settings: AutomationSettings): boolean {
  const { requires_review, review_reason: reason, occurred_at_epoch_ms: time } = capture
  return (
    Boolean(requires_review && reason && reason !== 'metadata_missing') &&
    Date.now() - time > RECENT_MS &&
    isWantedPayment(capture, settings) &&
    (reason === 'possible_duplicate' || !hasRecordNear(capture))
  )
}

function inTurn<T>(work: () => Promise<T>): Promise<T> {
  const result = queue.then(() => withPageLock('cq_captures', work))
  queue = result.catch(() => {})
  return result
}

async function ingest(event: CaptureEvent, settings: AutomationSettings): Promise<CaptureIngestResult> {
  const identity = captureIdentity()
  if (!isWantedEvent(event, settings)) return { state: 'ignored' }
  const { capture_user_id: userId, capture_book_id: bookId } = event
  if (userId !== identity.userId || bookId !== identity.bookId) return { state: 'unassigned' }
  await ensureRepositoryReady()
  if (!isIdentityCurrent(identity)) return { state: 'unassigned' }
  const checked = checkEvent(event, settings, getCurrentBookCurrency())
  if (!checked) return { state: 'ignored' }

  const capture = await captureAutomationEvent(checked)
  if (!capture || !isIdentityCurrent(identity)) return { state: 'unassigned' }
  if (capture.state !== 'PENDING') return handledBefore(capture)
  // What a person has taken back out of the ignored ones stays out of them.
  if (!capture.user_review_required && !isWantedPayment(capture, settings)) {
    return { state: 'ignored', event: await setAutomationState(capture, 'IGNORED', { automatic: true }) }
  }
  const choice = await chooseEntry(capture, settings)
  const reason = await reviewReason(capture, choice, settings)
  if (reason) return askPerson(capture, reason, choice)
  if (settings.mode !== 'silent') return { state: 'pending', event: capture, ...choice }
  return book(capture, choice)
}

async function handledBefore(capture: AutomationCapture): Promise<CaptureIngestResult> {
  if (capture.state !== 'COMMITTED') return { state: 'ignored', event: capture, replayed: true }
  await reconcileAutomationRelations(capture).catch(() => {})
  return { state: 'committed', event: capture, replayed: true }
}

/** Why a person has to look at the payment; nothing when it can be booked. */
async function reviewReason(
  capture: AutomationCapture,
  { category, account }: EntryChoice,
  { mode }: AutomationSettings,
): Promise<string> {
  const { merchant, kind, currency, payment_channel } = capture
  const { review_reason: told = '', occurred_at_epoch_ms: time } = capture
  const incomplete = (payment_channel === 'BANK' && told) || 'metadata_missing'
  // What pays off a card was spent when the card paid.
  if (!hasKnownKind(kind) || isOwnMoney(merchant)) return 'uncertain_payment'
  if (currency !== getCurrentBookCurrency()) return incomplete
  // Someone who is only asked for an account would book it a second time.
  if (await isPossibleDuplicateCapture(capture)) return 'possible_duplicate'
  if (!category || !account) return incomplete
  const isComplete = mode === 'silent' && isMetadataOnlyReview(capture)
  if (told && !isComplete) return told
  if (Date.now() - time > RECENT_MS) return 'historical'
  return capture.requires_review && !isComplete ? 'legacy_observation' : ''
}

async function askPerson(
  capture: AutomationCapture,
  reason: string,
  choice: EntryChoice,
): Promise<CaptureIngestResult> {
  const isAsked = capture.requires_review && capture.review_reason === reason
  const waiting = isAsked
    ? capture
    : await setAutomationState(capture, 'PENDING', { reason, automatic: true })
  if (waiting.state !== 'PENDING') return handledBefore(waiting)
  const related = await reconcileAutomationRelations(waiting).catch(() => undefined)
  if (related?.state === 'LINKED') return handledBefore(related)
  return { state: 'pending', event: waiting, ...choice }
}

async function book(capture: AutomationCapture, choice: EntryChoice): Promise<CaptureIngestResult> {
  const { category, account } = choice
  try {
    const row = await confirmAutomationEvent(capture, category!.id, account!.id, { automatic: true })
    return { state: 'committed', event: capture, row, replayed: row.replayed, ...choice }
  } catch (error) {
    announceInboxChange()
    if (!(error instanceof AutomaticCaptureReviewRequired)) throw error
    // Another page was quicker, or a person.
    return error.event.state === 'PENDING'
      ? { state: 'pending', event: error.event, ...choice }
      : handledBefore(error.event)
  }
}
