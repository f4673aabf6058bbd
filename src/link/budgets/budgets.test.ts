import { beforeEach, describe, expect, test, vi } from 'vitest'
import { chinaToday, formatLocalDate } from '@/ledger/calendar'
import { setActiveBook } from '@/storage/active-book'
import { cacheEntryMetadata } from '@/storage/intake'
import { adjustBudget, fetchBudgetSummary, getLocalBudgetSummary, setBudget } from './budgets'
import { createTransaction } from '../records/entries'
import { refreshFinancialCheckpoint } from '../figures/financial-projection'
import { answerRequests, emptyDevice, later, signInHere, until, type SentRequest } from '../test-household'

const CHECKPOINT = 'GET /api/sync/financial-checkpoint'
const SUMMARY = 'GET /api/budgets/summary'
const SET = 'POST /api/budgets/set'

const { year, month } = chinaToday()
const thisMonth = { period_type: 'MONTH', year, month } as const
const food = { id: 'food', book_id: 'book-1', type: 'EXPENSE', name: '餐饮' }

const checkpoint = {
  book_id: 'book-1',
  snapshot_id: 'sum-1',
  seq: 3,
  currency: 'CNY',
  total: 0,
  has_more: false,
  budget_schema: 1,
  accounts: [],
  rows: [],
  budget_config: {
    version: 1,
    categories: [food],
    budgets: [
      {
        id: 'b',
        book_id: 'book-1',
        ...thisMonth,
        category_id: null,
        amount_minor: 50_000,
        adjusted_minor: 0,
      },
    ],
    adjustments: [],
  },
}

const summary = (observed_seq: number, overall_total_budget = 800) => ({
  ...thisMonth,
  observed_seq,
  overall_total_budget,
  overall_spent: 0,
  overall_remaining: overall_total_budget,
  categories: [],
})

const budget = { ...thisMonth, category_id: null }

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  await cacheEntryMetadata('category', [food])
  return () => vi.restoreAllMocks()
})

const goOffline = () => vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)

test('a budget follows each record at once, without asking the server', async () => {
  const sent = answerRequests({ [CHECKPOINT]: { data: checkpoint } })
  await refreshFinancialCheckpoint()
  goOffline()
  await createTransaction({ type: 'EXPENSE', amount: '12.34', trans_date: formatLocalDate() })
  const now = await fetchBudgetSummary()
  expect(now).toMatchObject({
    coverage: { source: 'local' },
    overall_spent: 12.34,
    overall_remaining: 487.66,
  })
  expect(getLocalBudgetSummary()).toBe(now)
  expect(sent.map(({ path }) => path)).not.toContain('/api/budgets/summary')
})

describe('while the device can not work the budgets out', () => {
  test('the server tells them, and what it told is there without a network', async () => {
    const sent = answerRequests({
      [SUMMARY]: ({ query }: SentRequest) => ({ ...summary(3), period_type: query.period_type }),
    })
    await expect(fetchBudgetSummary()).resolves.toMatchObject({ overall_total_budget: 800 })
    await fetchBudgetSummary('YEAR')
    const asked = sent.filter(({ path }) => path === '/api/budgets/summary').map(({ query }) => query.month)
    expect(asked).toEqual([String(month), undefined])

    goOffline()
    const copy = { coverage: { source: 'snapshot', seq: 3 }, overall_total_budget: 800 }
    await expect(fetchBudgetSummary()).resolves.toMatchObject(copy)
    await expect(fetchBudgetSummary('MONTH', year - 1)).rejects.toThrow('本机尚无完整预算基线')
  })

  test.each([
    ['of another month', { ...summary(3), month: (month % 12) + 1 }, '预算响应范围无效'],
    ['without its figures', { ...summary(3), overall_spent: null }, '预算响应范围无效'],
    ['older than what is known here', summary(1), '预算快照已过期'],
  ])('a summary %s is not taken over', async (_, reply, refusal) => {
    await cacheEntryMetadata('account', [], undefined, 2)
    answerRequests({ [SUMMARY]: reply })
    await expect(fetchBudgetSummary()).rejects.toThrow(refusal)
    expect(getLocalBudgetSummary()).toBeUndefined()
  })

  test('a summary that was asked for before a change is dropped', async () => {
    const reply = later<unknown>()
    const sent = answerRequests({ [SUMMARY]: () => reply.promise, [SET]: { observed_seq: 4 } })
    const asked = fetchBudgetSummary()
    asked.catch(() => {})
    await until(() => sent.some(({ path }) => path === '/api/budgets/summary'))
    await setBudget({ ...budget, amount: '900.00' })
    reply.settle(summary(4))
    await expect(asked).rejects.toThrow('预算请求已过期')

    answerRequests({ [SUMMARY]: summary(4, 900) })
    await expect(fetchBudgetSummary()).resolves.toMatchObject({ overall_total_budget: 900 })
  })
})

describe('a change of a budget', () => {
  test('shows as soon as the server has made it', async () => {
    answerRequests({ [CHECKPOINT]: { data: checkpoint } })
    await refreshFinancialCheckpoint()
    const [before] = checkpoint.budget_config.budgets
    const budgets = [{ ...before, amount_minor: 90_000 }]
    const changed = { ...checkpoint, snapshot_id: 'sum-2', seq: 4 }
    const sent = answerRequests({
      [SET]: { observed_seq: 4 },
      [CHECKPOINT]: { data: { ...changed, budget_config: { ...checkpoint.budget_config, budgets } } },
    })
    await setBudget({ ...budget, amount: '900.00' })
    expect(sent[0]).toMatchObject({ query: { book_id: 'book-1' }, body: { amount: '900.00' } })
    // The former figures are known to be wrong.
    expect(getLocalBudgetSummary()).toBeUndefined()
    await refreshFinancialCheckpoint()
    expect(getLocalBudgetSummary()).toMatchObject({ overall_total_budget: 900 })
  })

  test('is made, also when the phone is full', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    answerRequests({
      'POST /api/budgets/adjust': () => {
        vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
          throw new DOMException('full', 'QuotaExceededError')
        })
        return { observed_seq: 4 }
      },
    })
    await expect(adjustBudget({ ...budget, delta: '200.00' })).resolves.toEqual({ observed_seq: 4 })
  })

  test('is never left for later', async () => {
    const sent = answerRequests({})
    goOffline()
    await expect(setBudget({ ...budget, amount: '1.00' })).rejects.toThrow('设置和追加预算需要联网')
    expect(sent).toEqual([])
  })

  test.each([
    ['comes too late', () => Promise.reject(new DOMException('', 'TimeoutError')), '避免重复追加'],
    ['is lost', () => Promise.reject(new TypeError('Failed to fetch')), '避免重复追加'],
    ['breaks off', () => new Response('{"observed'), '避免重复追加'],
    ['finds another book', () => (setActiveBook('book-2'), { observed_seq: 4 }), '请在原账本核对预算结果'],
    ['is a refusal', () => new Response('{"detail":"预算金额不能为负数"}', { status: 422 }), '不能为负数'],
  ])('whose reply %s says what to do', async (_, answer, message) => {
    answerRequests({ 'POST /api/budgets/adjust': answer })
    await expect(adjustBudget({ ...budget, delta: '200.00' })).rejects.toThrow(message)
  })
})
