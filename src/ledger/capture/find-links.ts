import type { TransactionRow } from '../types'
import type { AutomationCapture } from './capture'
import type { AskPeers } from './capture-accounts'
import {
  captureProvider,
  captureReferences,
  hasSpecificAccountHint,
  isActiveScreenEvidence,
  normalizeCaptureMerchant,
  REFERENCES,
  sharesCaptureReference,
} from './evidence'
import { isRecordNear, isSameCaptureAmount, isTimeNear } from './same-payment'

/** A payment that was booked by itself, with its record as far as it still stands. */
export interface BookedPayment {
  capture: AutomationCapture
  row?: TransactionRow
}

interface Match {
  candidate: AutomationCapture
  target: BookedPayment
}

/** Finds for each capture the one booked payment that it is another notice of. What may be of several is of none. */
export function findLinks(
  candidates: AutomationCapture[],
  booked: BookedPayment[],
  askPeers: AskPeers,
): Map<AutomationCapture, BookedPayment> {
  const matches = candidates.flatMap((candidate) =>
    booked
      .filter((target) => canLinkCapture(candidate, target, askPeers))
      .map((target) => ({ candidate, target })),
  )
  const unique = matches.filter((match) => isUnique(match, matches))
  return new Map(unique.map(({ candidate, target }) => [candidate, target]))
}

/** Each app tells of a payment once in each way, and all that it says of it fits together. */
function isUnique({ candidate, target }: Match, matches: Match[]): boolean {
  const ofTarget = matches.filter((match) => match.target === target).map((match) => match.candidate)
  const ofApp = ofTarget.filter((other) => captureProvider(other) === captureProvider(candidate))
  const alike = ofApp.filter(({ capture_method }) => capture_method === candidate.capture_method)
  const same = ofApp.filter((other) => identityOf(other) === identityOf(candidate))
  const told = [target.capture, ...same]
  return (
    matches.filter((match) => match.candidate === candidate).length === 1 &&
    countDifferent(alike.map(identityOf)) === 1 &&
    countDifferent(told.map(normalizeCaptureMerchant)) <= 1 &&
    countDifferent(told.map(({ payment_reference }) => payment_reference)) <= 1
  )
}

const identityOf = ({ operation_reference, payment_reference, key }: AutomationCapture) =>
  operation_reference || payment_reference || key

const countDifferent = (texts: (string | undefined)[]) => new Set(texts.filter(Boolean)).size

/** Whether a capture can be another notice of a payment that was booked, as far as the two of them tell. */
function canLinkCapture(candidate: AutomationCapture, target: BookedPayment, askPeers: AskPeers): boolean {
  const { capture, row } = target
  const isSamePayment = isTimeNear(candidate, capture) && isSameCaptureAmount(candidate, capture)
  if (!isSamePayment || !ledgerRowMatchesCapture(capture, row)) return false
  if (!agreeOnAccount(candidate, capture, askPeers) || !agreeOnNumbers(candidate, capture)) return false

  const isBank = candidate.payment_channel === 'BANK'
  const isTargetBank = capture.payment_channel === 'BANK'
  if (sharesCaptureReference(candidate, capture)) {
    return isBank !== isTargetBank || isToldBySameApp(candidate, capture)
  }
  if (isBank) return !isTargetBank && Boolean(askPeers(candidate).account)
  const merchant = normalizeCaptureMerchant(candidate)
  if (isTargetBank) {
    const isSeen = askPeers(candidate).peers.some(isActiveScreenEvidence)
    return isSeen && Boolean(askPeers(capture).account && (merchant || candidate.operation_reference))
  }
  // Two payments that the shell saw alike are two payments.
  const isAnother =
    candidate.capture_method === capture.capture_method &&
    candidate.payment_flow === 'ACTIVE' &&
    !candidate.capture_review_reason
  const other = normalizeCaptureMerchant(capture)
  const isSameMerchant = !merchant || !other || merchant === other
  return captureProvider(candidate) === captureProvider(capture) && !isAnother && isSameMerchant
}

function agreeOnAccount(
  candidate: AutomationCapture,
  target: AutomationCapture,
  askPeers: AskPeers,
): boolean {
  const { account: own, isAmbiguous } = askPeers(candidate)
  const { account: other } = askPeers(target)
  const booked = bookedAccountOf(target, askPeers)
  if (isAmbiguous || !booked) return false
  if ((!own && hasSpecificAccountHint(candidate)) || (!other && hasSpecificAccountHint(target))) return false
  if (own && other && own.id !== other.id) return false
  // Of an account that was merely guessed, a notice with the same number knows better.
  const isKnown = other || !target.committed_account_id
  return !(own && isKnown && own.id !== booked && sharesCaptureReference(candidate, target))
}

/** The account under which a payment was booked. */
export const bookedAccountOf = (capture: AutomationCapture, askPeers: AskPeers): string | undefined =>
  capture.resolved_account_id ?? capture.committed_account_id ?? askPeers(capture).account?.id

function agreeOnNumbers(candidate: AutomationCapture, target: AutomationCapture): boolean {
  const { operation_reference: operation } = candidate
  const isSameOperation =
    Boolean(operation) && captureReferences(target, 'operation_reference').includes(operation!)
  const isContradicted = REFERENCES.some((field) => {
    const known = captureReferences(target, field, true)
    const isExcused = field === 'payment_reference' && isSameOperation
    return candidate[field] && known.length > 0 && !known.includes(candidate[field]) && !isExcused
  })
  const isOtherOperation = operation && target.operation_reference && operation !== target.operation_reference
  return !isContradicted && !isOtherOperation
}

function isToldBySameApp(candidate: AutomationCapture, target: AutomationCapture): boolean {
  const { payment_channel, linked_evidence = [] } = target
  const told = [{ payment_channel, provider: captureProvider(target) }, ...linked_evidence]
  const provider = captureProvider(candidate)
  return told.some((one) => one.payment_channel === candidate.payment_channel && one.provider === provider)
}

/** Whether the record still tells of the payment that it was made of. */
const ledgerRowMatchesCapture = (capture: AutomationCapture, row?: TransactionRow) =>
  row !== undefined &&
  row.source_ref === capture.source.ref &&
  row.currency === capture.currency &&
  isRecordNear(row, capture)

/** Whether nobody has changed the record since it was made. */
export const isLedgerRowUntouched = (capture: AutomationCapture, row: TransactionRow, accountId?: string) =>
  ledgerRowMatchesCapture(capture, row) &&
  !capture.user_review_required &&
  row.account_id === accountId &&
  (row.version ?? 1) === (capture.resolved_row_version ?? capture.committed_row_version ?? 1) &&
  row.notes === (capture.resolved_merchant ?? capture.merchant)
