import { beforeEach, describe, expect, test } from 'vitest'
import { scheduledSource } from '@/ledger/record-sources'
import type { CategoryRow } from '@/ledger/types'
import { setActiveBook } from '@/storage/active-book'
import { cacheEntryMetadata } from '@/storage/intake'
import { finishBootstrap, stageBootstrapPage } from '@/storage/mirror/bootstrap'
import { listOutbox } from '@/storage/outbox'
import { resetRepositorySession } from '@/storage/session'
import { LocalStore } from '@/storage/store/store'
import { listBookRows } from '@/storage/views'
import {
  createTransaction,
  createTransfer,
  deleteTransaction,
  updateTransaction,
  type EntryInput,
} from './entries'
import { buildMonthBill, getMonthlySummaries, loadMonthBill, loadMonthlyBillSummaries } from './month-views'
import { answerRequests, emptyDevice, later, signInHere, until } from '../test-household'

const LUNCH: EntryInput = {
  type: 'EXPENSE',
  amount: '12.5',
  trans_date: '2024-05-06',
  trans_time: '12:30',
  category_id: 'food',
  account_id: 'cash',
  tags: ['午饭'],
}

const summary = () =>
  getMonthlySummaries().map((row) => [row.year_month, row.month_income, row.month_expense])

beforeEach(async () => {
  emptyDevice()
  answerRequests({})
  await signInHere()
  const food: CategoryRow = { id: 'food', name: '餐饮', icon_key: 'food', type: 'EXPENSE' }
  const accounts = [
    { id: 'cash', name: '现金' },
    { id: 'card', name: '银行卡' },
  ]
  await cacheEntryMetadata('category', [food], 0, 0)
  await cacheEntryMetadata('account', accounts, 0, 0)
})

test('a record stands in its month at once, with its place in the outbox, and after a reload', async () => {
  const lunch = await createTransaction(LUNCH)
  expect(lunch).toMatchObject({ amount: 12.5, amount_minor: 1250, currency: 'CNY', tag: '午饭', version: 1 })
  expect(listOutbox()).toMatchObject([{ action: 'CREATE', book_id: 'book-1', payload: { id: lunch.id } }])

  for (const month of [
    buildMonthBill('2024-05'),
    (resetRepositorySession(), await loadMonthBill('2024-05')),
  ]) {
    expect(month).toMatchObject({ total_expense: 12.5, total_income: 0, balance: -12.5 })
    expect(month.days).toHaveLength(1)
    expect(month.days[0]!.items).toMatchObject([
      { id: lunch.id, category_name: '餐饮', account_name: '现金' },
    ])
  }
})

test('a record is the same object until it changes, or the name of its category does', async () => {
  const lunch = await createTransaction(LUNCH)
  const shown = () => buildMonthBill('2024-05').days[0]!.items.find(({ id }) => id === lunch.id)!
  const first = shown()
  await createTransaction(LUNCH)
  expect(shown()).toBe(first)
  await cacheEntryMetadata('category', [{ id: 'food', name: '吃饭', type: 'EXPENSE' }])
  expect(shown().category_name).toBe('吃饭')
  await updateTransaction(lunch.id, { notes: '面' })
  expect(shown().notes).toBe('面')
})

test('months follow each record, its change and its end', async () => {
  const lunch = await createTransaction(LUNCH)
  const pay = await createTransaction({ ...LUNCH, type: 'INCOME', amount: 0.1, category_id: undefined })
  await createTransaction({ ...LUNCH, amount: 0.2, trans_date: '2023-12-31' })
  expect(summary()).toEqual([
    ['2024-05', 0.1, 12.5],
    ['2023-12', 0, 0.2],
  ])
  await updateTransaction(lunch.id, { trans_date: '2023-12-30' })
  await deleteTransaction(pay.id)
  expect(summary()).toEqual([['2023-12', 0, 12.7]])
  expect(await loadMonthlyBillSummaries()).toMatchObject([{ month_str: '12月', month_balance: -12.7 }])

  setActiveBook('book-2')
  expect(summary()).toEqual([])
})

describe('nothing is recorded', () => {
  test.each<[string, Partial<EntryInput>]>([
    ['流水币种与账本不一致，请先确认折算金额', { currency: 'cny' }],
    ['账本已切换，原操作保留待处理', { expected_book_id: 'book-2' }],
    ['金额必须大于零且在安全范围内', { amount: 0 }],
    ['请选择真实的日历日期', { trans_date: '2023-02-29' }],
    ['所选分类或账户已不存在，请重新选择', { category_id: 'gone' }],
  ])('when it reads %s', async (message, input) => {
    await expect(createTransaction({ ...LUNCH, ...input })).rejects.toThrow(message)
    expect([listBookRows(), listOutbox()]).toEqual([[], []])
  })
})

test('a month asked for before another tab had the whole book brings back nothing that was deleted', async () => {
  const month = later<object>()
  const sent = answerRequests({ 'GET /api/transactions/month': () => month.promise })
  const shown = loadMonthBill('2024-05')
  await until(() => sent.length === 1)
  const tab = new LocalStore('user-1')
  const book = {
    book_id: 'book-1',
    snapshot_id: 'all',
    anchor_seq: 0,
    observed_seq: 0,
    rows: [],
    has_more: false,
  }
  await stageBootstrapPage(tab, book, null, () => {})
  await finishBootstrap(tab, 'book-1', 'all', () => {})
  month.settle({ days: [{ items: [{ ...LUNCH, id: 'deleted' }] }] })
  expect((await shown).days).toEqual([])
})

test('a plan that runs twice records once', async () => {
  const source = await scheduledSource('rent', 'MONTHLY:2024-05')
  const first = await createTransaction({ ...LUNCH, source })
  const second = await createTransaction({ ...LUNCH, amount: 99, source })
  expect(second).toMatchObject({ id: first.id, amount: 12.5, replayed: true })
  expect(listOutbox()).toHaveLength(1)
})

test('a record that is not here cannot be changed', async () => {
  await expect(updateTransaction('elsewhere', { notes: '?' })).rejects.toThrow(
    '流水尚未加载，请刷新当前账本后重试',
  )
  expect(listOutbox()).toEqual([])
})

describe('a transfer', () => {
  test('is two records and one change, and counts in no total', async () => {
    const { transaction_ids } = await createTransfer({
      from_account_id: 'card',
      to_account_id: 'cash',
      amount: 100,
      remark: ' 取现 ',
    })
    expect(listOutbox()).toHaveLength(1)
    const legs = Object.fromEntries(listBookRows().map((row) => [row.id, row]))
    expect(transaction_ids.map((id) => [legs[id]!.account_name, legs[id]!.business_kind])).toEqual([
      ['银行卡', 'TRANSFER_OUT'],
      ['现金', 'TRANSFER_IN'],
    ])
    expect(getMonthlySummaries()).toMatchObject([{ month_income: 0, month_expense: 0 }])
    const shown = buildMonthBill().days.flatMap(({ items }) => items)
    expect(shown.map(({ account_name }) => account_name)).toEqual(['银行卡 → 现金', '银行卡 → 现金'])
  })

  test.each(['card', 'gone'])('from the card to %s is refused', async (to_account_id) => {
    await expect(createTransfer({ from_account_id: 'card', to_account_id, amount: 1 })).rejects.toThrow(
      '请选择当前账本中两个不同的有效账户',
    )
  })
})
