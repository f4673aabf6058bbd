import { Failure } from '@/base/failure'
import type { AutomationCapture, CaptureEvent } from './capture'

/** Rises when payments are judged by other rules. What was judged by older ones is never booked by itself. */
export const DECISION_VERSION = 2

const FLOWS: unknown[] = ['ACTIVE', 'AUTO_DEBIT', 'BANK', 'UNKNOWN']
export const SCREEN_PROOFS: unknown[] = ['CHECKOUT_FLOW', 'RESULT_TRANSITION', 'PAYMENT_ACTION']
const NOTICE_PROOFS: unknown[] = ['PAYMENT_NOTIFICATION']
const BANK_PROOFS: unknown[] = ['BANK_NOTIFICATION', ...NOTICE_PROOFS]

interface CaptureDecision {
  payment_flow: string
  active_proof: string
  requires_review: boolean
  review_reason: string
}

/** Judges, from what the shell saw of it, whether a payment may ever be booked without a person. */
export function automationCaptureDecision(event: CaptureEvent): CaptureDecision {
  const { payment_channel, kind, active_proof: proof = '', review_reason: reason = '' } = event
  const isScreen = event.capture_method === 'SCREEN'
  const isBank = payment_channel === 'BANK'
  const proofs = isScreen ? SCREEN_PROOFS : isBank ? BANK_PROOFS : NOTICE_PROOFS
  const isProven = proofs.includes(proof)
  const flow = flowOf(event, isBank, isProven)
  const hasFlow = isScreen ? flow === 'ACTIVE' : FLOWS.includes(event.payment_flow)

  if (isProven && hasFlow && event.requires_review === false && !reason) {
    return { payment_flow: flow, active_proof: proof, requires_review: false, review_reason: '' }
  }
  const unclassified = kind === 'INCOME' ? 'bank_credit_unclassified' : 'bank_debit_unclassified'
  const doubt = flow === 'AUTO_DEBIT' ? 'passive_debit' : isBank ? unclassified : 'payment_flow_unknown'
  return { payment_flow: flow, active_proof: 'NONE', requires_review: true, review_reason: reason || doubt }
}

function flowOf({ payment_flow: told }: CaptureEvent, isBank: boolean, isProven: boolean): string {
  const isBelieved = isBank ? told === 'BANK' : told === 'AUTO_DEBIT' || (told === 'ACTIVE' && isProven)
  return isBelieved ? told! : 'UNKNOWN'
}

/** Whether it may still be booked without a person. */
export function isAutoPostEligible(capture?: Partial<AutomationCapture>): boolean {
  return hasActiveEvidence(capture) && capture?.user_review_required !== true
}

/** It waits for nothing but a category and an account. */
export function isMetadataOnlyReview(capture?: Partial<AutomationCapture>): boolean {
  const { state, review_reason } = capture ?? {}
  return state === 'PENDING' && review_reason === 'metadata_missing' && isAutoPostEligible(capture)
}

/** It was booked by itself, and further notices of the same payment belong to it. */
export function isAutoPostedActiveCapture(capture?: Partial<AutomationCapture>): boolean {
  const { state, committed_automatically, kind, transaction_id } = capture ?? {}
  const isPosted = state === 'COMMITTED' && committed_automatically === true && Boolean(transaction_id)
  return isPosted && kind === 'EXPENSE' && hasActiveEvidence(capture)
}

/** The shell saw the person pay, and no later notice has cast doubt on it. */
const hasActiveEvidence = (capture: Partial<AutomationCapture> = {}) =>
  capture.capture_decision_version === DECISION_VERSION &&
  capture.original_auto_post_eligible === true &&
  capture.linkage_review_required !== true &&
  FLOWS.includes(capture.payment_flow) &&
  [...SCREEN_PROOFS, ...BANK_PROOFS].includes(capture.active_proof)

/** A payment that was about to be booked is for a person to judge now. */
export class AutomaticCaptureReviewRequired extends Failure {
  override readonly name = 'AutomaticCaptureReviewRequired'

  constructor(readonly event: AutomationCapture) {
    super('待办已转为人工核对，请确认后再入账')
  }
}
