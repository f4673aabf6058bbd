import type { RecordSource } from '../record-sources'

/** A payment as the Android shell tells of it. Nothing in it has been checked. */
export interface CaptureEvent {
  /** The app that it was seen in, or `A11Y_WECHAT` or `A11Y_ALIPAY` when it was read from a payment screen. */
  source_package?: string
  source_event_id?: string
  capture_user_id?: string
  capture_book_id?: string
  merchant?: string
  amount?: string | number
  currency?: string
  occurred_at_epoch_ms?: number
  /** `WECHAT`, `ALIPAY` or `BANK`. */
  payment_channel?: string
  /** `EXPENSE`, `INCOME` or `REFUND`. Anything else is for a person to judge. */
  kind?: string
  /** The account that paid, as the source names it: `微信零钱`, `招商银行储蓄卡(1234)`. */
  account_hint?: string
  /** `SCREEN` or `NOTIFICATION`. */
  capture_method?: string
  payment_reference?: string
  operation_reference?: string
  /** How the payment came about: `ACTIVE`, `AUTO_DEBIT`, `BANK` or `UNKNOWN`. */
  payment_flow?: string
  /** What the shell saw of the person paying. */
  active_proof?: string
  /** False only when the shell vouches for the payment. */
  requires_review?: boolean
  review_reason?: string
}

export type CaptureState = 'PENDING' | 'IGNORED' | 'COMMITTED' | 'LINKED'

/** The same, fit to be kept. */
export interface CheckedEvent extends CaptureEvent {
  source_package: string
  source_event_id: string
  merchant: string
  /** Decimal text. */
  amount: string
  currency: string
  occurred_at_epoch_ms: number
  payment_channel: string
  account_hint: string
  /** The mode of the settings when it arrived. */
  capture_mode: string
}

/** A payment as this device keeps it, once and for good. */
export interface AutomationCapture extends CheckedEvent {
  key: string
  source: RecordSource
  state: CaptureState
  user_id: string
  book_id: string
  capture_decision_version: number
  /** What the first decision asked a person to look at. It never changes. */
  capture_review_reason: string
  original_auto_post_eligible: boolean
  /** True once a person has dealt with it: from then on nothing happens to it by itself. */
  user_review_required: boolean

  transaction_id?: string
  committed_account_id?: string | null
  committed_row_version?: number
  committed_automatically?: boolean

  linkage_version?: number
  linked_transaction_id?: string
  linked_active_capture_key?: string
  linked_source_ref?: string
  linked_at?: number
  linked_basis?: string
  linked_evidence?: LinkedEvidence[]
  linkage_review_required?: boolean
  linkage_reverted_at?: number
  prior_linked_transaction_id?: string

  resolved_row_version?: number
  resolved_merchant?: string
  resolved_account_id?: string
  merchant_enriched_at?: number
}

export const hasKnownKind = (kind?: string) => ['EXPENSE', 'INCOME', 'REFUND'].includes(kind!)

export const entryTypeOf = (kind?: string) => (kind === 'EXPENSE' ? 'EXPENSE' : 'INCOME')

/** What earlier versions noted on a payment that they took for a part of another. */
const FORMER_FIELDS = [
  'related_transaction_id',
  'related_active_capture_key',
  'related_account_id',
  'related_source_ref',
]

export function withoutFormerFields(capture: AutomationCapture): AutomationCapture {
  const entries = Object.entries(capture).filter(([name]) => !FORMER_FIELDS.includes(name))
  return Object.fromEntries(entries) as unknown as AutomationCapture
}

/** A capture that was taken for another notice of a payment, and is for a person to judge after all. */
export function withdrawLink(capture: AutomationCapture): AutomationCapture {
  const { linked_transaction_id, linked_active_capture_key: _, ...kept } = capture
  return {
    ...withoutFormerFields(kept),
    state: 'PENDING',
    requires_review: true,
    review_reason: 'linkage_ambiguous',
    linkage_review_required: true,
    linkage_reverted_at: Date.now(),
    prior_linked_transaction_id: linked_transaction_id,
  }
}

/** What another notice of the same payment adds to the one that was booked. */
export interface LinkedEvidence {
  capture_key: string
  payment_channel: string
  provider: string
  verified_reference: boolean
  operation_reference?: string
  payment_reference?: string
}
