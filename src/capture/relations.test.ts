import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { refreshBooks } from '@/link/books/books'
import { getCachedAccounts } from '@/link/metadata/entry-metadata'
import { deleteTransaction, updateTransaction } from '@/link/records/entries'
import { answerRequests } from '@/link/test-household'
import { onTransactionEdited } from '@/storage/changes/mutate'
import { cacheEntryMetadata } from '@/storage/intake'
import * as outbox from '@/storage/outbox'
import { listBookRows } from '@/storage/views'
import { localAutomationEvents } from './automation-inbox'
import { ingestAutomationEvent } from './ingest'
import { markEditedAutomationCapture } from './mark-edited'
import { reconcileDaysOf } from './relations'
import { householdWithAccounts, notice, screen, SETTINGS } from './test-payments'
import type { CaptureEvent } from './types'

const NOON = new Date('2026-05-06T12:00:00+08:00').getTime()
const after = (seconds: number) => ({ occurred_at_epoch_ms: NOON + seconds * 1000 })

const ALIPAY_NOTICE = { source_package: 'com.eg.android.AlipayGphone', payment_channel: 'ALIPAY' }
const PAID_BY_CARD = { account_hint: '建设银行储蓄卡(1234)' }
const BANK_NOTICE = {
  ...PAID_BY_CARD,
  source_package: 'com.chinamworld.main',
  payment_channel: 'BANK',
  payment_flow: 'BANK',
  active_proof: 'BANK_NOTIFICATION',
  merchant: '建设银行动账',
}

const ingest = (event: CaptureEvent) => ingestAutomationEvent(event, SETTINGS)
const waiting = async () =>
  (await localAutomationEvents()).map(({ review_reason, amount }) => [review_reason, amount])
const sent = () => outbox.listOutbox().map(({ action, intent }) => [action, intent])

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOON + 60_000 })
  await householdWithAccounts()
  onTransactionEdited(markEditedAutomationCapture)
})

afterEach(() => {
  vi.useRealTimers()
  onTransactionEdited(undefined)
})

test('the notice of a payment that was seen on the screen belongs to its record', async () => {
  await ingest(screen(after(0)))
  expect(await ingest(notice(after(40)))).toMatchObject({ state: 'ignored', event: { state: 'LINKED' } })
  expect(await waiting()).toEqual([])
  expect(listBookRows()).toHaveLength(1)
  expect(outbox.listOutbox()).toHaveLength(1)
})

test('a second notice with another number leaves neither of them linked', async () => {
  await ingest(screen(after(0)))
  await ingest(notice({ ...after(20), operation_reference: 'first' }))
  expect(await waiting()).toEqual([])
  expect(await ingest(notice({ ...after(40), operation_reference: 'second' }))).toMatchObject({
    state: 'pending',
  })
  expect((await waiting()).sort()).toEqual([
    ['linkage_ambiguous', '25.00'],
    ['possible_duplicate', '25.00'],
  ])
  expect(listBookRows()).toHaveLength(1)
  expect(sent()).toHaveLength(1)
})

test('whoever changes the amount of the record gets the notice back, within the same deed', async () => {
  const { row } = await ingest(screen(after(0)))
  await ingest(notice(after(40)))
  await updateTransaction(row!.id, { notes: '和小禾' })
  expect(await waiting()).toEqual([])
  await updateTransaction(row!.id, { amount: '30', amount_minor: 3000 })
  expect(await waiting()).toEqual([['linkage_ambiguous', '25.00']])
  expect(sent()).toMatchObject([
    ['CREATE', {}],
    ['UPDATE', { notes: '和小禾' }],
    ['UPDATE', { amount: '30' }],
  ])

  // It isn't linked a second time by itself.
  await ingest((await localAutomationEvents())[0]!)
  expect(await waiting()).toHaveLength(1)
})

test('a notice that knows the merchant improves the record, unless a person has changed it', async () => {
  const nameless = { merchant: '支付成功', amount: '8.00' }
  await ingest(screen({ ...after(0), ...nameless }))
  await ingest(notice({ ...after(20), amount: '8.00' }))
  expect(listBookRows()).toMatchObject([{ notes: '星巴克', amount: 8, version: 2 }])
  expect(sent()).toMatchObject([
    ['CREATE', {}],
    ['UPDATE', { notes: '星巴克' }],
  ])
  expect(sent()[1]![1]).not.toHaveProperty('amount')

  const { row } = await ingest(screen({ ...after(0), ...nameless, amount: '9.00' }))
  await updateTransaction(row!.id, { account_id: 'card', account_name: '建设银行储蓄卡' })
  await ingest(notice({ ...after(20), amount: '9.00' }))
  expect(
    listBookRows()
      .map(({ notes }) => notes)
      .sort(),
  ).toEqual(['支付成功', '星巴克'])
  expect(await waiting()).toEqual([])
})

test('nothing improves a record in a book that one may not change', async () => {
  answerRequests({
    'GET /api/books': [{ id: 'book-1', currency: 'CNY', rights: { add: true, edit: false } }],
  })
  await refreshBooks()
  await ingest(screen({ ...after(0), merchant: '支付成功' }))
  await ingest(notice(after(20)))
  expect(sent()).toMatchObject([['CREATE', {}]])
  expect(await waiting()).toEqual([])
})

test('the screen tells later what the card was used for', async () => {
  await ingest(notice({ ...after(0), ...BANK_NOTICE }))
  await ingest(screen({ ...after(30), ...PAID_BY_CARD }))
  expect(listBookRows()).toMatchObject([{ notes: '星巴克', account_id: 'card' }])
  expect(await waiting()).toEqual([])
})

test('once the book has the account that they name, one look links all notices of a day', async () => {
  const huabei = { payment_channel: 'ALIPAY', account_hint: '花呗' }
  for (const amount of ['8.00', '9.00']) {
    await ingest(screen({ ...after(0), ...huabei, source_package: 'A11Y_ALIPAY', amount }))
    await ingest(notice({ ...after(20), ...huabei, ...ALIPAY_NOTICE, amount }))
  }
  const doubtful = await localAutomationEvents()
  expect(doubtful).toHaveLength(2)
  await cacheEntryMetadata('account', [
    ...getCachedAccounts(),
    { id: 'huabei', name: '花呗', type: 'ALIPAY' },
  ])
  const look = vi.spyOn(outbox, 'mutateWithStore')
  await reconcileDaysOf(doubtful)
  expect(await waiting()).toEqual([])
  // The second finds nothing more to link.
  expect(look).toHaveBeenCalledTimes(2)
})

test.each<[string, CaptureEvent, CaptureEvent, number]>([
  ['91 seconds later', {}, after(91), 1],
  ['of another merchant', {}, { merchant: '瑞幸咖啡' }, 1],
  ['of the other wallet', {}, { account_hint: '零钱通' }, 1],
  ['of another app', {}, ALIPAY_NOTICE, 1],
  ['of the card that paid', PAID_BY_CARD, BANK_NOTICE, 0],
  ['of a card, when a wallet paid', {}, BANK_NOTICE, 1],
  ['of a subscription', {}, { payment_flow: 'AUTO_DEBIT' }, 1],
])('a notice %s', async (_, seen, told, left) => {
  await ingest(screen({ ...after(0), ...seen }))
  await ingest(notice({ ...after(40), ...told }))
  expect(await waiting()).toHaveLength(left)
  expect(listBookRows()).toHaveLength(1)
})

test.each<[string, CaptureEvent, CaptureEvent]>([
  ['payment', {}, {}],
  ['refund', { kind: 'REFUND' }, { kind: 'INCOME' }],
])('a %s that somebody has taken back does not come again with the next notice', async (_, seen, told) => {
  const { row } = await ingest(notice({ ...after(0), ...seen }))
  await deleteTransaction(row!.id)
  expect(await ingest(notice({ ...after(1), ...told }))).toMatchObject({ state: 'pending' })
  expect(await waiting()).toEqual([['possible_duplicate', '25.00']])
  expect(listBookRows()).toEqual([])
})

test('a notice with the number of a payment is known, also when the clock was set in between', async () => {
  const order = { payment_reference: '4200002026050612' }
  await ingest(screen({ ...after(0), ...order }))
  vi.setSystemTime(NOON + 3_600_000)
  expect(await ingest(notice({ ...after(3600), ...order }))).toMatchObject({
    event: { review_reason: 'possible_duplicate' },
  })
  expect(await ingest(notice(after(3601)))).toMatchObject({ state: 'committed' })
  expect(listBookRows()).toHaveLength(2)
})
