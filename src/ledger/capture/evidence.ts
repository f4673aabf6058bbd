import type { AutomationCapture } from './capture'
import { DECISION_VERSION, SCREEN_PROOFS } from './decision'
import { canonicalPaymentApp, isBankApp, isWalletApp } from './payment-apps'

// What one capture tells about the payment that it saw.

export const captureProvider = ({ source_package, payment_channel }: AutomationCapture) =>
  canonicalPaymentApp(source_package, payment_channel)

/** The texts that say nothing of the merchant. */
const genericMerchantNames =
  '微信 微信支付 支付宝 支付宝支付 商户 商户消费 未知商户 扫码付款 扫码支付 付款成功 支付成功 交易付款 建设银行动账 建设银行入账'.split(
    ' ',
  )

/** The merchant in a form that can be compared; empty when the text doesn't tell who it is. */
export function normalizeCaptureMerchant({ resolved_merchant, merchant }: AutomationCapture): string {
  const name = (resolved_merchant ?? merchant)
    .normalize('NFKC')
    .replace(/\([^()]*\*[^()]*\)|\s/g, '')
    .toLowerCase()
  return name.length > 1 && !name.includes('*') && !genericMerchantNames.includes(name) ? name : ''
}

export const REFERENCES = ['payment_reference', 'operation_reference'] as const
type Reference = (typeof REFERENCES)[number]

/** The numbers of the payment that it names, and those that later notices have added. */
export function captureReferences(
  capture: AutomationCapture,
  field: Reference,
  isVerified = false,
): string[] {
  const evidence = (capture.linked_evidence ?? []).filter((one) => one.verified_reference || !isVerified)
  return [capture, ...evidence].flatMap((one) => one[field] || [])
}

export const sharesCaptureReference = (
  candidate: AutomationCapture,
  target: AutomationCapture,
  isVerified = false,
) => REFERENCES.some((field) => captureReferences(target, field, isVerified).includes(candidate[field] ?? ''))

/** The words by which a payment app names no more than itself. */
const UNSPECIFIC_HINTS: Record<string, string[]> = {
  WECHAT: ['', '微信', '微信支付'],
  ALIPAY: ['', '支付宝', '支付宝支付'],
}

export function hasSpecificAccountHint({ account_hint, payment_channel }: AutomationCapture): boolean {
  const hint = account_hint.normalize('NFKC').replace(/\s/g, '')
  return !(UNSPECIFIC_HINTS[payment_channel] ?? ['']).includes(hint)
}

/** The shell saw on the screen how the person paid. */
export const isActiveScreenEvidence = (capture: AutomationCapture) =>
  capture.capture_method === 'SCREEN' &&
  capture.payment_flow === 'ACTIVE' &&
  !capture.user_review_required &&
  !capture.linkage_review_required &&
  SCREEN_PROOFS.includes(capture.active_proof)

const DOUBTS_OF_SCREENS =
  'missing_active_evidence payment_flow_unknown missing_receipt missing_merchant missing_payment_time partial_payment_time unbound_payment_time historical_view possible_duplicate possible_repeated_result'.split(
    ' ',
  )

/** Whether it may be another notice of a payment that was booked by itself. */
export function isLinkCandidate(capture: AutomationCapture): boolean {
  const { capture_decision_version, capture_mode, kind, state, user_review_required } = capture
  const isOpen = state === 'PENDING' || state === 'LINKED'
  const isOurs =
    capture_decision_version === DECISION_VERSION && capture_mode === 'silent' && kind === 'EXPENSE'
  return isOurs && isOpen && !user_review_required && hasFittingDoubt(capture)
}

/** What else a person was asked to look at has nothing to do with a second notice. */
function hasFittingDoubt(capture: AutomationCapture): boolean {
  const { payment_flow: flow = '', capture_review_reason: doubt, payment_channel } = capture
  const isOneOf = (...doubts: string[]) => !doubt || doubts.includes(doubt)
  if (flow === 'AUTO_DEBIT') return false
  if (capture.capture_method === 'SCREEN') {
    const isTold = REFERENCES.some((field) => capture[field]) || isActiveScreenEvidence(capture)
    return isOneOf(...DOUBTS_OF_SCREENS) && (doubt !== 'historical_view' || isTold)
  }
  if (isBankApp(capture.source_package)) {
    const isOfCard = payment_channel === 'BANK' && ['BANK', 'UNKNOWN'].includes(flow)
    return isOfCard && isOneOf('bank_debit_unclassified', 'possible_duplicate')
  }
  const isUnsure =
    flow === 'UNKNOWN' && isOneOf('missing_active_evidence', 'payment_flow_unknown', 'possible_duplicate')
  return isWalletApp(captureProvider(capture)) && (isUnsure || (flow === 'ACTIVE' && !doubt))
}
