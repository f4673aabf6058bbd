import { beforeEach, describe, expect, test, vi } from 'vitest'
import { deviceDate, deviceTime } from '@/ledger/calendar'
import { createTransaction } from '@/link/records/entries'
import { cacheEntryMetadata } from '@/storage/intake'
import { listOutbox } from '@/storage/outbox'
import { listBookRows } from '@/storage/views'
import { localAutomationEvents, setAutomationState } from './automation-inbox'
import { ingestAutomationEvent, isSettled } from './ingest'
import { householdWithAccounts, notice, screen, SETTINGS } from './test-payments'
import type { AutomationSettings, CaptureEvent } from './types'

beforeEach(householdWithAccounts)

const listed = async () =>
  (await localAutomationEvents()).map(({ state, review_reason }) => [state, review_reason])
const minutesAgo = (minutes: number) => ({ occurred_at_epoch_ms: Date.now() - minutes * 60_000 })

test('a payment that the shell vouches for becomes one record, however often it is handed over', async () => {
  const payment = screen()
  const [first, second] = await Promise.all([
    ingestAutomationEvent(payment, SETTINGS),
    ingestAutomationEvent(payment, SETTINGS),
  ])
  expect(first).toMatchObject({ state: 'committed', row: { amount: 25 }, category: { id: 'food' } })
  expect(second).toMatchObject({ state: 'committed', replayed: true })
  const underItsOtherName = { ...payment, source_package: 'com.tencent.mm', amount: '26.00' }
  expect(await ingestAutomationEvent(underItsOtherName, SETTINGS)).toMatchObject({
    state: 'committed',
    event: { amount: '25.00' },
    replayed: true,
  })
  expect(listBookRows()).toMatchObject([
    { notes: '星巴克', account_id: 'wechat', category_icon: 'food', source_type: 'AUTOMATION_NOTIFICATION' },
  ])
  expect(listOutbox()).toHaveLength(1)
  expect(await listed()).toEqual([])
})

test.each<[string, CaptureEvent, Partial<AutomationSettings>]>([
  ['by nobody', {}, { master_enabled: false }],
  ['on the screen', {}, { engine_accessibility: false }],
  ['from WeChat', {}, { channel_wechat: false }],
  ['by an app that nobody knows', { source_package: 'com.example.bank' }, {}],
  ['as a payment of a bank', { payment_channel: 'bank' }, {}],
  ['without a merchant', { merchant: ' ' }, {}],
  ['of tomorrow', minutesAgo(-1.1), {}],
  ['of another user', { capture_user_id: 'user-2' }, {}],
  ['of another book', { capture_book_id: 'book-2' }, {}],
])('what is seen %s leaves no trace', async (_, event, settings) => {
  const { state, event: kept } = await ingestAutomationEvent(screen(event), { ...SETTINGS, ...settings })
  expect([state, kept]).toEqual([
    event.capture_user_id || event.capture_book_id ? 'unassigned' : 'ignored',
    undefined,
  ])
  expect([await listed(), listBookRows()]).toEqual([[], []])
})

test('an amount that nobody can read is refused before anything is kept, and holds up nothing', async () => {
  const refused = ingestAutomationEvent(screen({ amount: '1.234' }), SETTINGS)
  const next = ingestAutomationEvent(screen(), SETTINGS)
  await expect(refused).rejects.toThrow('金额最多支持 2 位小数')
  expect(await next).toMatchObject({ state: 'committed' })
  expect(await listed()).toEqual([])
})

test.each<[string, CaptureEvent]>([
  ['a sum', { merchant: '本月支出：¥1,234.00' }],
  ['less than the least amount', { amount: '0.09' }],
  ['an unwanted word', { merchant: '微信奖励金' }],
  ['money that stays one’s own', { merchant: '零钱通转出' }],
])('%s is ignored until somebody takes it back', async (_, event) => {
  const { state, event: kept } = await ingestAutomationEvent(screen(event), SETTINGS)
  expect([state, await listed()]).toEqual(['ignored', [['IGNORED', '']]])
  await setAutomationState(kept!, 'PENDING')
  const [restored] = await localAutomationEvents()
  expect(await ingestAutomationEvent(restored!, SETTINGS)).toMatchObject({ state: 'pending' })
  expect(await localAutomationEvents()).toMatchObject([{ state: 'PENDING' }])
  expect(listBookRows()).toEqual([])
})

describe('a person is asked', () => {
  test.each<[string, CaptureEvent, Partial<AutomationSettings>?]>([
    ['user_confirmation', {}, { mode: 'pill' }],
    ['simulation', { requires_review: true, review_reason: 'simulation' }],
    ['payment_flow_unknown', { active_proof: undefined }],
    ['uncertain_payment', { kind: 'TRANSFER' }],
    ['uncertain_payment', { merchant: '信用卡还款' }],
    ['metadata_missing', { currency: 'JPY', amount: '25' }],
    ['historical', minutesAgo(4)],
  ])('for the reason %s', async (reason, event, settings = {}) => {
    const result = await ingestAutomationEvent(screen(event), { ...SETTINGS, ...settings })
    expect(result).toMatchObject({
      state: 'pending',
      event: { requires_review: true, review_reason: reason },
    })
    expect([await listed(), listBookRows()]).toEqual([[['PENDING', reason]], []])
  })

  test.each([
    ['America/New_York', '2026-06-01T08:00:00+08:00', '2026-05-31'],
    ['Pacific/Auckland', '2026-05-31T23:00:00+08:00', '2026-06-01'],
  ])('when the keypad in %s has it already, by the clock there', async (zone, time, day) => {
    vi.stubEnv('TZ', zone)
    vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(time) })
    const typed = { trans_date: deviceDate(), trans_time: deviceTime() }
    await createTransaction({ type: 'EXPENSE', amount: '25', account_id: 'card', ...typed })
    vi.setSystemTime(Date.now() + 60_000)
    expect(await ingestAutomationEvent(screen(), SETTINGS)).toMatchObject({
      event: { review_reason: 'possible_duplicate' },
    })
    expect(listBookRows()).toMatchObject([{ trans_date: day }])
    vi.useRealTimers()
    vi.unstubAllEnvs()
  })

  test('when something of the same amount was recorded two minutes ago by hand', async () => {
    const time = new Date('2026-05-06T00:01:00+08:00').getTime()
    vi.useFakeTimers({ toFake: ['Date'], now: time })
    const lunch = { type: 'EXPENSE', amount: '25', account_id: 'card' } as const
    await createTransaction({ ...lunch, trans_date: '2026-05-05', trans_time: '23:59:00' })
    expect(await ingestAutomationEvent(screen(), SETTINGS)).toMatchObject({
      event: { review_reason: 'possible_duplicate' },
    })
    vi.setSystemTime(time + 1000)
    expect(await ingestAutomationEvent(screen(minutesAgo(0)), SETTINGS)).toMatchObject({ state: 'committed' })
    vi.useRealTimers()
  })
})

test('a payment of long ago is looked at again when it turns out to be unwanted, or recorded by hand', async () => {
  const noon = new Date('2026-05-06T12:00:00+08:00').getTime()
  vi.useFakeTimers({ toFake: ['Date'], now: noon + 600_000 })
  const { event } = await ingestAutomationEvent(screen({ occurred_at_epoch_ms: noon }), SETTINGS)
  expect(isSettled(event!, SETTINGS)).toBe(true)
  expect(isSettled(event!, { ...SETTINGS, blacklist_keywords: ['星巴克'] })).toBe(false)
  const coffee = { type: 'EXPENSE', amount: '25', account_id: 'card' } as const
  await createTransaction({ ...coffee, trans_date: '2026-05-06', trans_time: '12:01:00' })
  expect(isSettled(event!, SETTINGS)).toBe(false)
  vi.useRealTimers()
})

test('the least amount may have digits that the currency lacks', async () => {
  localStorage.setItem('cq_book_currency:u:user-1:b:book-1', 'JPY')
  const yen = { currency: 'JPY', amount: '25' }
  expect(await ingestAutomationEvent(screen(yen), SETTINGS)).toMatchObject({ state: 'committed' })
  const small = { ...yen, amount: '24' }
  expect(await ingestAutomationEvent(screen(small), { ...SETTINGS, min_amount: 24.5 })).toMatchObject({
    state: 'ignored',
  })
})

test('a payment that only lacked a category is booked as soon as there is one', async () => {
  await cacheEntryMetadata('category', [])
  const payment = notice()
  expect(await ingestAutomationEvent(payment, SETTINGS)).toMatchObject({
    event: { review_reason: 'metadata_missing' },
  })
  await cacheEntryMetadata('category', [{ id: 'food', name: '餐饮', type: 'EXPENSE' }])
  const [waiting] = await localAutomationEvents()
  expect(await ingestAutomationEvent(waiting!, SETTINGS)).toMatchObject({ state: 'committed' })
})

test('what a friend owes pays for nothing, whatever their account is called', async () => {
  await cacheEntryMetadata('account', [
    { id: 'lent', name: '借出：微信好友', type: 'RECEIVABLE' },
    { id: 'wechat', name: '微信', type: 'WECHAT' },
  ])
  const unnamed = screen({ account_hint: '' })
  expect(await ingestAutomationEvent(unnamed, SETTINGS)).toMatchObject({ row: { account_id: 'wechat' } })
})

test('a bank’s notice is booked on the card that it names, or waits', async () => {
  const card = {
    source_package: 'com.chinamworld.main',
    payment_channel: 'BANK',
    payment_flow: 'BANK',
    active_proof: 'BANK_NOTIFICATION',
  }
  const known = { ...card, account_hint: '建设银行储蓄卡(1234)' }
  expect(await ingestAutomationEvent(notice(known), SETTINGS)).toMatchObject({
    row: { account_id: 'card', category_id: 'food' },
  })
  const unknown = { ...card, account_hint: '建设银行储蓄卡(5678)', amount: '9' }
  expect(await ingestAutomationEvent(notice(unknown), SETTINGS)).toMatchObject({
    event: { review_reason: 'metadata_missing' },
  })
  // Nor does the book know the card of a payment that WeChat has told of.
  await ingestAutomationEvent(screen({ account_hint: unknown.account_hint, amount: '8' }), SETTINGS)
  expect(await ingestAutomationEvent(notice({ ...unknown, amount: '8' }), SETTINGS)).toMatchObject({
    event: { review_reason: 'possible_duplicate' },
  })
})

test('what one page reads from the screen and another from a notice is one payment', async () => {
  let last: Promise<unknown> = Promise.resolve()
  const request = (_: string, work: unknown) => (last = last.then(work as () => unknown))
  vi.spyOn(navigator, 'locks', 'get').mockReturnValue({ request } as LockManager)
  vi.resetModules()
  const otherPage = { ...(await import('./ingest')), ...(await import('@/storage/session')) }
  await otherPage.ensureRepositoryReady()
  const outcomes = await Promise.all([
    ingestAutomationEvent(screen(), SETTINGS),
    otherPage.ingestAutomationEvent(notice(), SETTINGS),
  ])
  expect(outcomes.map(({ row }) => row?.amount).sort()).toEqual([25, undefined])
})
