import { isCaptureChannelAllowed, isSupportedPaymentApp } from '@/ledger/capture/payment-apps'
import { isSummaryAmountText, isTransferLikeText } from '@/ledger/capture/payment-texts'
import { toMinorUnits, toTenThousandths } from '@/ledger/money'
import type { AutomationCapture, AutomationSettings, CaptureEvent, CheckedEvent } from './types'

/** Clocks differ a little. */
const MOST_AHEAD_MS = 60_000

/** Whether the user wants payments of this kind at all. Others leave no trace. */
export function isWantedEvent(event: CaptureEvent, settings: AutomationSettings): boolean {
  const { source_package: app } = event
  const [channel, method] = [channelOf(event), methodOf(event)]
  const channels = new Map([
    ['WECHAT', settings.channel_wechat],
    ['ALIPAY', settings.channel_alipay],
    ['BANK', settings.channel_bank],
  ])
  return (
    settings.master_enabled &&
    isSupportedPaymentApp(app) &&
    isCaptureChannelAllowed(app, channel, method) &&
    (method === 'SCREEN' ? settings.engine_accessibility : settings.engine_notification) &&
    (channels.get(channel) ?? true)
  )
}

/** Brings it into the form that is kept. Gives nothing when it is no payment, and fails when its amount can't be read. */
export function checkEvent(
  event: CaptureEvent,
  { mode }: AutomationSettings,
  bookCurrency: string,
): CheckedEvent | undefined {
  const currency = (event.currency || bookCurrency).toUpperCase()
  const merchant = textOf(event.merchant, 255)
  const time = Number(event.occurred_at_epoch_ms)
  const isPast = Number.isSafeInteger(time) && time > 0 && time <= Date.now() + MOST_AHEAD_MS
  if (!merchant || !isPast) return undefined
  toMinorUnits(event.amount, currency)
  return {
    source_package: event.source_package!,
    source_event_id: event.source_event_id!,
    capture_user_id: event.capture_user_id,
    capture_book_id: event.capture_book_id,
    merchant,
    amount: String(event.amount),
    currency,
    occurred_at_epoch_ms: time,
    payment_channel: channelOf(event),
    kind: event.kind,
    account_hint: textOf(event.account_hint, 100),
    capture_method: methodOf(event),
    capture_mode: mode,
    payment_reference: textOf(event.payment_reference, 128),
    operation_reference: textOf(event.operation_reference, 128),
    payment_flow: event.payment_flow,
    active_proof: event.active_proof,
    requires_review: event.requires_review !== false || mode !== 'silent',
    review_reason: textOf(event.review_reason || (mode !== 'silent' && 'user_confirmation'), 60),
  }
}

/** Whether it is a payment of its own that is worth a record. What is not stays among the ignored ones. */
export function isWantedPayment(
  { merchant, amount }: AutomationCapture,
  { min_amount: least, blacklist_keywords: unwanted }: AutomationSettings,
): boolean {
  // The least amount may have digits that the currency lacks.
  const isSmall = Number(least) > 0 && toTenThousandths({ amount }) < toTenThousandths({ amount: least })
  return !isSmall && !isSummaryAmountText(merchant) && !isTransferLikeText(merchant, unwanted)
}

const channelOf = ({ payment_channel }: CaptureEvent) => textOf(payment_channel).toUpperCase()

const methodOf = ({ source_package: app, capture_method }: CaptureEvent) =>
  app?.startsWith('A11Y_') || capture_method === 'SCREEN' ? 'SCREEN' : 'NOTIFICATION'

/** The shell may send anything. */
const textOf = (value: unknown, most?: number) =>
  String(value || '')
    .trim()
    .slice(0, most)
