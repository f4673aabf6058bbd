import { beforeEach, expect, test, vi } from 'vitest'
import { deleteTransaction } from '@/link/records/entries'
import { setActiveBook } from '@/storage/active-book'
import { ensureRepositoryReady } from '@/storage/session'
import { listOutbox } from '@/storage/outbox'
import { capturesListedKey, listedCaptureKey } from '@/storage/store/meta-keys'
import { getActiveRow, listBookRows } from '@/storage/views'
import {
  clearAllAutomationInbox,
  confirmAutomationEvent,
  dismissAutomationEvent,
  localAutomationEvents,
  setAutomationState,
} from './automation-inbox'
import { requireLedger, withCaptures } from './capture-store'
import { ingestAutomationEvent } from './ingest'
import { householdWithAccounts, notice, screen, SETTINGS } from './test-payments'
import type { AutomationCapture, CaptureEvent } from './types'

beforeEach(householdWithAccounts)

/** Payments that wait for the user, who has seen them. */
async function waiting(...events: CaptureEvent[]): Promise<AutomationCapture[]> {
  const settings = { ...SETTINGS, mode: 'pill' } as const
  const results = await Promise.all(events.map((event) => ingestAutomationEvent(notice(event), settings)))
  await localAutomationEvents()
  return results.map(({ event }) => event!)
}

const merchants = async () => (await localAutomationEvents()).map(({ merchant }) => merchant).sort()

test('what was deleted never shows again, whoever tells of it; what was restored stays', async () => {
  const event = notice({ merchant: '早餐' })
  const [breakfast, lunch] = await waiting(event, { merchant: '午餐' })
  await setAutomationState(breakfast!, 'IGNORED')
  await setAutomationState(lunch!, 'IGNORED')
  await dismissAutomationEvent(breakfast!)
  await setAutomationState(lunch!, 'PENDING')
  expect(await ingestAutomationEvent(event, SETTINGS)).toMatchObject({ state: 'ignored', replayed: true })
  expect(await localAutomationEvents()).toMatchObject([{ merchant: '午餐', state: 'PENDING' }])
})

test('the inbox is emptied whole, or of what was ignored', async () => {
  const [first] = await waiting({ merchant: '一' }, { merchant: '二' }, { merchant: '三' })
  await setAutomationState(first!, 'IGNORED')
  expect(await clearAllAutomationInbox('ignored')).toBe(1)
  expect(await merchants()).toEqual(['三', '二'])
  expect(await clearAllAutomationInbox()).toBe(2)
  expect(await merchants()).toEqual([])
})

test('each book has an inbox of its own, and a capture of another one is left alone', async () => {
  const [lunch] = await waiting({ merchant: '午餐' })
  setActiveBook('book-2')
  await ensureRepositoryReady()
  expect(await merchants()).toEqual([])
  await expect(setAutomationState(lunch!, 'IGNORED')).rejects.toThrow('账号或账本已切换')
  await expect(confirmAutomationEvent(lunch!, 'food', 'wechat')).rejects.toThrow('账号或账本已切换')
})

test('what an earlier version kept without a list is listed once, and from then on the list is only read', async () => {
  const [lunch] = await waiting({ merchant: '午餐' })
  await withCaptures(requireLedger(), 'readwrite', async (meta) => {
    meta.delete(listedCaptureKey('book-1', lunch!.source.ref))
    meta.delete(capturesListedKey('book-1'))
  })
  expect(await merchants()).toEqual(['午餐'])
  const transaction = vi.spyOn(IDBDatabase.prototype, 'transaction')
  expect(await merchants()).toEqual(['午餐'])
  expect(transaction.mock.calls.map(([, mode]) => mode)).toEqual(['readonly'])
})

test('one tap makes a record of a refund, and the second tap finds it', async () => {
  const [refund] = await waiting({ merchant: '美团外卖', amount: '18.00', kind: 'REFUND' })
  const record = await confirmAutomationEvent(refund!, 'gifts', 'alipay')
  expect(listBookRows()).toMatchObject([{ type: 'INCOME', notes: '[退款] 美团外卖', account_name: '支付宝' }])
  expect(await confirmAutomationEvent(refund!, 'gifts', 'alipay')).toMatchObject({
    id: record.id,
    replayed: true,
  })
  expect(listOutbox()).toHaveLength(1)
  await expect(setAutomationState(refund!, 'IGNORED')).rejects.toThrow('已入账或已归并')
  await expect(dismissAutomationEvent(refund!)).rejects.toThrow('已入账或已归并')

  await deleteTransaction(record.id)
  expect(await confirmAutomationEvent(refund!, 'gifts', 'alipay')).toEqual({ id: record.id, replayed: true })
  expect(getActiveRow(record.id)).toBeUndefined()
})

test('once a payment is confirmed, another notice of it says that it may be recorded already', async () => {
  const [seen] = await waiting({}, {}, { merchant: '午餐', amount: '26.00' })
  await confirmAutomationEvent(seen!, 'food', 'wechat')
  const reasons = (await localAutomationEvents()).map(({ amount, review_reason }) => [amount, review_reason])
  expect(reasons.sort()).toEqual([
    ['25.00', 'possible_duplicate'],
    ['26.00', 'user_confirmation'],
  ])
})

test.each<[string, CaptureEvent, category: string, account: string]>([
  ['请明确选择分类和账户', {}, 'food', ''],
  ['分类或账户已变化，请重新选择', {}, 'gone', 'wechat'],
  ['分类或账户已变化，请重新选择', {}, 'salary', 'wechat'],
  ['来源收支方向不明确，请先核对原始记录', { kind: 'TRANSFER' }, 'food', 'wechat'],
  ['流水币种与账本不一致，请先确认折算金额', { currency: 'USD' }, 'food', 'wechat'],
])('%s: the payment keeps waiting, and for this person', async (message, event, category, account) => {
  const [payment] = await waiting(event)
  await expect(confirmAutomationEvent(payment!, category, account)).rejects.toThrow(message)
  expect(await localAutomationEvents()).toMatchObject([{ state: 'PENDING', user_review_required: true }])
  expect(listBookRows()).toEqual([])
})

test('of two that confirm at once, one makes the record', async () => {
  const [payment] = await waiting({})
  const confirm = () => confirmAutomationEvent(payment!, 'food', 'wechat')
  const outcomes = await Promise.allSettled([confirm(), confirm()])
  // Either may be the faster one.
  expect(outcomes.sort((a, b) => a.status.localeCompare(b.status))).toMatchObject([
    { status: 'fulfilled' },
    { status: 'rejected', reason: { name: 'AutomaticCaptureReviewRequired', event: { state: 'COMMITTED' } } },
  ])
  expect(listBookRows()).toHaveLength(1)
})

test('the shell hears that a payment is kept, and not before', async () => {
  const ackCapturedEvent = vi.fn()
  vi.stubGlobal('AndroidBridge', { ackCapturedEvent })
  const payment = screen()
  await ingestAutomationEvent({ ...payment, capture_user_id: 'user-2' }, SETTINGS)
  await ingestAutomationEvent({ ...payment, source_event_id: 'x'.repeat(129) }, SETTINGS)
  expect(ackCapturedEvent).not.toHaveBeenCalled()
  await ingestAutomationEvent(payment, SETTINGS)
  expect(ackCapturedEvent).toHaveBeenCalledExactlyOnceWith(
    'A11Y_WECHAT',
    payment.source_event_id,
    'user-1',
    'book-1',
  )
})
