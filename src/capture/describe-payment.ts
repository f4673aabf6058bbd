/*
 * Puts a captured payment into words and signs for display: who handled it, how it was noticed,
 * how much it was and when. Each function depends on the event alone and copes with absent fields,
 * so an incomplete capture can still be shown.
 */
import { CreditCard, MessageCircle, type LucideIcon } from '@lucide/vue'
import { deviceDate, deviceTime } from '@/ledger/calendar'
import { entryMoney } from '@/ledger/money-text'
import type { CaptureEvent } from './types'

interface Provider {
  name: string
  /** An icon, or a character in its place. */
  sign: LucideIcon | string
  /** Classes of the tile behind it. */
  tone: string
}

const WECHAT: Provider = { name: '微信支付', sign: MessageCircle, tone: 'bg-emerald-soft text-emerald' }
const ALIPAY: Provider = { name: '支付宝', sign: '支', tone: 'bg-sky-soft text-sky' }
const BANK: Provider = { name: '银行动账', sign: CreditCard, tone: 'bg-purple-soft text-purple' }

/** Through whom the money went. */
export function providerOf({ source_package = '', payment_channel = '' }: CaptureEvent): Provider {
  const app = source_package.toLowerCase()
  const channel = payment_channel.toUpperCase()
  // The app is tried in lower case and the channel in upper case. A11Y_ALIPAY becomes a11y_alipay
  // and so gives Alipay; what matches neither wallet is shown as a bank.
  if (app.includes('wechat') || app === 'com.tencent.mm' || channel === 'WECHAT') return WECHAT
  if (app.includes('alipay') || channel === 'ALIPAY') return ALIPAY
  return BANK
}

export const methodText = ({ source_package, capture_method }: CaptureEvent) =>
  source_package?.startsWith('A11Y_') || capture_method === 'SCREEN' ? '即时屏幕识别' : '通知栏识别'

/** Refunds come in like income. */
export const isSpent = ({ kind }: CaptureEvent) => kind === 'EXPENSE'

export const moneyOf = ({ amount = '', currency }: CaptureEvent) => entryMoney({ amount, currency })

/**
 * An expense of 25.00 yuan reads -¥25.00; any other kind gets a plus sign.
 */
export const signedMoneyOf = (capture: CaptureEvent) => (isSpent(capture) ? '-' : '+') + moneyOf(capture)

/** By the clock of the device. */
export function timeText({ occurred_at_epoch_ms: time }: CaptureEvent) {
  // A missing, zero or fractional time gives an empty text.
  if (!time || !Number.isSafeInteger(time)) return ''
  const date = new Date(time)
  return `${deviceDate(date).replaceAll('-', '/')} ${deviceTime(date)}`
}
