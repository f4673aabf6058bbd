/*
 * Pins down the rules by which a reported payment may be booked without a person, may take in
 * further notices, or must wait for review. The tables feed plain values to pure functions, and
 * the tests of booked and waiting payments start from one valid capture and change a field at a
 * time, so a failure points to a single condition. The later tables cover the texts, apps and
 * channels that are told apart beforehand, and the wording shown for a reason.
 */
import { expect, test } from 'vitest'
import type { AutomationCapture, CaptureEvent } from './capture'
import { automationCaptureDecision, isAutoPostedActiveCapture, isMetadataOnlyReview } from './decision'
import { canonicalPaymentApp, isCaptureChannelAllowed, isSupportedPaymentApp } from './payment-apps'
import { isSummaryAmountText, isTransferLikeText } from './payment-texts'
import { captureReviewReasonText } from './review-reasons'

const NONE = 'NONE'
const NOTICE = 'PAYMENT_NOTIFICATION'
const TAP = 'PAYMENT_ACTION'

// What the shell reports, and what is believed of it. Without a reason the payment may be booked by itself.
// prettier-ignore
test.each<[seenAs: string, channel: string, flow: string, proof: string, more: CaptureEvent, believed: string, reason: string]>([
  ['NOTIFICATION', 'WECHAT', 'ACTIVE',     NOTICE,              {},                          'ACTIVE',     ''],
  ['NOTIFICATION', 'WECHAT', 'AUTO_DEBIT', NOTICE,              {},                          'AUTO_DEBIT', ''],
  ['NOTIFICATION', 'WECHAT', 'ACTIVE',     'CHECKOUT_FLOW',     {},                          'UNKNOWN',    'payment_flow_unknown'],
  ['NOTIFICATION', 'WECHAT', '',           NOTICE,              {},                          'UNKNOWN',    'payment_flow_unknown'],
  ['NOTIFICATION', 'WECHAT', 'ACTIVE',     NOTICE,              { requires_review: true },   'ACTIVE',     'payment_flow_unknown'],
  ['NOTIFICATION', 'WECHAT', 'ACTIVE',     NOTICE,              { requires_review: undefined }, 'ACTIVE',  'payment_flow_unknown'],
  ['NOTIFICATION', 'WECHAT', 'ACTIVE',     NOTICE,              { review_reason: 'future_payment' }, 'ACTIVE', 'future_payment'],
  ['SCREEN',       'ALIPAY', 'ACTIVE',     TAP,                 {},                          'ACTIVE',     ''],
  ['SCREEN',       'ALIPAY', 'ACTIVE',     NOTICE,              {},                          'UNKNOWN',    'payment_flow_unknown'],
  ['SCREEN',       'ALIPAY', 'AUTO_DEBIT', TAP,                 {},                          'AUTO_DEBIT', 'passive_debit'],
  ['NOTIFICATION', 'BANK',   'BANK',       'BANK_NOTIFICATION', {},                          'BANK',       ''],
  ['NOTIFICATION', 'BANK',   'ACTIVE',     'BANK_NOTIFICATION', {},                          'UNKNOWN',    ''],
  ['NOTIFICATION', 'BANK',   'BANK',       '',                  { kind: 'INCOME' },          'BANK',       'bank_credit_unclassified'],
  ['NOTIFICATION', 'BANK',   'BANK',       TAP,                 {},                          'BANK',       'bank_debit_unclassified'],
])('a %s of %s, %s by %s %o: %s %s', (capture_method, payment_channel, payment_flow, active_proof, more, believed, reason) => {
  // `more` is spread last so that a row can override the defaults. An explicit undefined also
  // replaces the false of `requires_review`, and since the decision demands exactly false, that
  // row ends in review.
  const event = { capture_method, payment_channel, payment_flow, active_proof, requires_review: false, kind: 'EXPENSE', ...more }
  // The believed flow and the verdict are separate. A screen report of AUTO_DEBIT keeps its flow
  // but needs review, because a screen is accepted for ACTIVE alone. A bank notice that claims
  // ACTIVE is lowered to UNKNOWN and still passes, because for notifications the reported flow
  // merely has to be a known one. Once there is a reason, the proof is dropped to NONE.
  expect(automationCaptureDecision(event)).toEqual({
    payment_flow: believed,
    active_proof: reason ? NONE : active_proof,
    requires_review: reason !== '',
    review_reason: reason,
  })
})

/**
 * Meets every condition of `isAutoPostedActiveCapture`. The version has to equal
 * `DECISION_VERSION`, so raising that constant means raising it here too, or the positive checks
 * below fail.
 */
const posted: Partial<AutomationCapture> = {
  state: 'COMMITTED',
  committed_automatically: true,
  kind: 'EXPENSE',
  capture_decision_version: 2,
  original_auto_post_eligible: true,
  payment_flow: 'ACTIVE',
  active_proof: TAP,
  transaction_id: 'row',
}

test('only what was booked by itself, on proof, has other notices linked to it', () => {
  // A person's having dealt with the payment stops automatic booking, but doesn't undo that it was
  // booked by itself, so this flag isn't consulted here.
  expect(isAutoPostedActiveCapture({ ...posted, user_review_required: true })).toBe(true)
  const others: Partial<AutomationCapture>[] = [
    { committed_automatically: false },
    { kind: 'INCOME' },
    { linkage_review_required: true },
    { capture_decision_version: 1 },
    { active_proof: NONE },
  ]
  // Each override breaks one condition and leaves the rest valid. Combining them would hide a
  // check that had stopped working.
  for (const other of others) expect(isAutoPostedActiveCapture({ ...posted, ...other })).toBe(false)
})

test('a payment that lacks only a category is booked as soon as there is one, unless a person has seen it', () => {
  // The booking fields left over from `posted` don't matter: this check reads the state, the
  // reason and the evidence, not `transaction_id` or `committed_automatically`.
  const waiting: Partial<AutomationCapture> = {
    ...posted,
    state: 'PENDING',
    review_reason: 'metadata_missing',
  }
  expect(isMetadataOnlyReview(waiting)).toBe(true)
  expect(isMetadataOnlyReview({ ...waiting, review_reason: 'historical' })).toBe(false)
  // The same flag that `isAutoPostedActiveCapture` ignores decides here, through
  // `isAutoPostEligible`.
  expect(isMetadataOnlyReview({ ...waiting, user_review_required: true })).toBe(false)
})

test.each([
  ['本月支出：¥1,234.00', true],
  ['2024年5月总收入', true],
  ['余额合计', true],
  ['支出 12.00', true],
  ['微信支付 12.00', false],
  ['本月支出超市', false],
  ['消费者协会', false],
  ['', false],
])('"%s" is a sum and no payment: %s', (text, isSum) => {
  // The rows come in near pairs: `支出 12.00` is a sum while `微信支付 12.00` is a payment, and `本月支出超市`
  // shows that a period followed by a word for spending isn't enough when the text goes on as a
  // name.
  expect(isSummaryAmountText(text)).toBe(isSum)
})

test.each([
  ['零钱通转出至银行卡', [], true],
  ['Steam 退款处理中', [], true],
  ['STEAM 夏促', ['steam'], true],
  ['星巴克', ['', '奖励金'], false],
])('"%s" is of no interest to who wants to hear nothing of %j: %s', (text, unwanted, isUnwanted) => {
  // The first two texts are unwanted with an empty list, so their own wording decides. `STEAM 夏促`
  // is caught by the listed word `steam`, which shows that case is ignored.
  expect(isTransferLikeText(text, unwanted)).toBe(isUnwanted)
})

const BANK = 'com.chinamworld.main'
const WECHAT = 'com.tencent.mm'
const ALIPAY = 'com.eg.android.AlipayGphone'

test.each([
  [BANK, 'bank', 'NOTIFICATION', true],
  [BANK, 'BANK', 'SCREEN', false],
  [BANK, 'WECHAT', 'NOTIFICATION', false],
  [WECHAT, 'BANK', 'NOTIFICATION', false],
  [WECHAT, undefined, 'NOTIFICATION', true],
])('%s may tell of %s in a %s: %s', (app, channel, method, isAllowed) => {
  // The channel is compared without regard to case and has to fit the app in both directions: a
  // bank can't speak for WeChat, nor WeChat for a bank. A bank is heard through notifications but
  // not from the screen, and a missing channel is accepted for WeChat.
  expect(isCaptureChannelAllowed(app, channel, method)).toBe(isAllowed)
})

test.each([
  ['A11Y_ALIPAY', 'ALIPAY', ALIPAY],
  ['com.mipay.wallet', 'ALIPAY', ALIPAY],
  ['com.mipay.wallet', 'alipay', WECHAT],
  ['com.xiaomi.wallet', undefined, WECHAT],
  [BANK, 'BANK', BANK],
])('what %s tells of %s happened in %s', (app, channel, expected) => {
  expect(isSupportedPaymentApp(app)).toBe(true)
  // `captureProvider` builds on this mapping, and peers and links are compared by provider. A
  // phone wallet's notice therefore counts as WeChat's or Alipay's own, depending on the channel;
  // `com.xiaomi.wallet` without a channel falls to WeChat, and a bank stays itself.
  expect(canonicalPaymentApp(app, channel)).toBe(expected)
})

test('a reason that this page has not heard of still says what to do', () => {
  // `toString` is a name that every plain object inherits, so a bare lookup in a table of reasons
  // would find a function instead of the fallback. The null and the number stand for codes that
  // aren't text at all.
  for (const code of ['new_reason', 'toString', null, 5]) {
    expect(captureReviewReasonText(code)).toBe('交易信息不完整，请核对单笔金额、收支方向和支付账户')
  }
  // A known code keeps its own wording, which shows that the fallback doesn't swallow everything.
  expect(captureReviewReasonText('historical')).toContain('历史扣费')
})
