import { answerRequests, emptyDevice, signInHere } from '@/link/test-household'
import { cacheEntryMetadata } from '@/storage/intake'
import { DEFAULT_AUTOMATION_SETTINGS } from './settings/capture-settings'
import type { CaptureEvent } from './types'

// What the tests of this room start from: a signed-in user with a few accounts, and payments that the shell vouches for.

export const SETTINGS = { ...DEFAULT_AUTOMATION_SETTINGS, blacklist_keywords: ['奖励金'] }

export async function householdWithAccounts() {
  emptyDevice()
  answerRequests({})
  await signInHere()
  await cacheEntryMetadata('category', [
    { id: 'shopping', name: '购物', type: 'EXPENSE' },
    { id: 'food', name: '餐饮', type: 'EXPENSE', icon_key: 'food' },
    { id: 'other', name: '其他支出', type: 'EXPENSE' },
    { id: 'salary', name: '工资', type: 'INCOME' },
    { id: 'gifts', name: '其他', type: 'INCOME' },
  ])
  await cacheEntryMetadata('account', [
    { id: 'wechat', name: '微信', type: 'WECHAT' },
    { id: 'alipay', name: '支付宝', type: 'ALIPAY' },
    { id: 'card', name: '建设银行储蓄卡', type: 'DEBIT_CARD', card_number: '6217 0000 1234' },
  ])
}

let told = 0

/** What the shell read from a payment screen, after it had seen the person pay. */
export const screen = (fields: CaptureEvent = {}): CaptureEvent => ({
  source_package: 'A11Y_WECHAT',
  source_event_id: `event-${++told}`,
  capture_user_id: 'user-1',
  capture_book_id: 'book-1',
  merchant: '星巴克',
  amount: '25.00',
  currency: 'CNY',
  occurred_at_epoch_ms: Date.now(),
  payment_channel: 'WECHAT',
  kind: 'EXPENSE',
  account_hint: '微信零钱',
  capture_method: 'SCREEN',
  payment_flow: 'ACTIVE',
  active_proof: 'PAYMENT_ACTION',
  requires_review: false,
  ...fields,
})

/** What the payment app itself told of it. */
export const notice = (fields: CaptureEvent = {}) =>
  screen({
    source_package: 'com.tencent.mm',
    capture_method: 'NOTIFICATION',
    active_proof: 'PAYMENT_NOTIFICATION',
    ...fields,
  })
