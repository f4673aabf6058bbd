/*
 * Runs the projection against a faked server and the device's real storage code, from the first
 * download to corrected balances. One small checkpoint serves as the base, and the tests lay local
 * entries or feed pages over it or replace it with a variant. The number of requests shows when
 * the device was content with what it had. Sequence numbers matter throughout: a required one
 * above the checkpoint's own makes the figures count as behind.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { chinaToday, formatLocalDate } from '@/ledger/calendar'
import { nextTurn } from '@/base/slices'
import { listen } from '@/platform/events'
import { setActiveBook } from '@/storage/active-book'
import { applyDeltaPage, cacheEntryMetadata } from '@/storage/intake'
import { downloadFinancialCheckpoint, raiseRequiredFinancialSeq } from '@/storage/checkpoint-download'
import { live } from '@/storage/live'
import { listOutbox } from '@/storage/outbox'
import { getProjectionInputs } from '@/storage/projection-inputs'
import { getAssetsSummarySnapshot } from '../assets/asset-views'
import { adjustAccountBalance, fetchAdjustmentLogs, getAdjustmentLogs } from '../assets/balance-adjustments'
import { deleteAccount, deleteCategory } from '../metadata/edit-entry-metadata'
import { createTransaction, type EntryInput } from '../records/entries'
import {
  ensureFinancialProjection,
  getFinancialProjection,
  getLoadedCheckpoint,
  getProjectedBudgets,
  refreshFinancialCheckpoint,
} from './financial-projection'
import { answerRequests, emptyDevice, signInHere, until, type SentRequest } from '../test-household'

/**
 * It must have this form, fm1- and 64 hex digits in quotes, or the projection would not send it as
 * If-None-Match.
 */
const VALIDATOR = `"fm1-${'a'.repeat(64)}"`
const PATH = 'GET /api/sync/financial-checkpoint'
const LUNCH: EntryInput = { type: 'EXPENSE', amount: '12.50', trans_date: '2024-05-06', account_id: 'cash' }

/**
 * Amounts are in minor units: cash starts at 10000 and r1 adds 500, which makes the balance of 105
 * that the tests start from.
 */
const checkpoint = {
  book_id: 'book-1',
  snapshot_id: 'sum-1',
  seq: 3,
  currency: 'CNY',
  total: 1,
  has_more: false,
  budget_schema: 1,
  checkpoint_validator: VALIDATOR,
  accounts: [
    { id: 'cash', book_id: 'book-1', name: '现金', initial_balance_minor: 10_000 },
    { id: 'idle', book_id: 'book-1', name: '闲置', initial_balance_minor: 0 },
  ],
  budget_config: { version: 1, categories: [], budgets: [{ id: 'b', category_id: 'food' }], adjustments: [] },
  rows: [
    {
      id: 'r1',
      book_id: 'book-1',
      currency: 'CNY',
      type: 'INCOME',
      amount_minor: 500,
      trans_date: '2024-05-01',
      version: 1,
      account_id: 'cash',
      category_id: null,
      is_initial: 0,
      posting_effects: { cash: '500' },
    },
  ],
}

const balance = () =>
  getFinancialProjection().value?.accounts.find(({ id }) => id === 'cash')?.current_balance

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  await cacheEntryMetadata('account', [
    { id: 'cash', name: '现金' },
    { id: 'idle', name: '闲置' },
  ])
  await cacheEntryMetadata('category', [{ id: 'food', name: '餐饮', type: 'EXPENSE' }])
})

test('balances follow each record at once, and are there again without a network', async () => {
  expect(getFinancialProjection()).toMatchObject({ reason: '尚未完整下载财务基线' })
  answerRequests({ [PATH]: { data: checkpoint } })
  await refreshFinancialCheckpoint()
  expect(balance()).toBe(105)
  // The same object comes back while the repository's revision stands still.
  expect(getFinancialProjection()).toBe(getFinancialProjection())

  await createTransaction(LUNCH)
  expect(balance()).toBe(92.5)
  // Another book replaces the projection in memory, so the return to book-1 has to read the
  // checkpoint and the lunch from the device.
  setActiveBook('book-2')
  expect(getLoadedCheckpoint()).toBeNull()

  answerRequests({})
  setActiveBook('book-1')
  await ensureFinancialProjection()
  expect(balance()).toBe(92.5)
})

describe('a checkpoint that the device holds', () => {
  const answer = vi.fn<(request: SentRequest) => unknown>()

  beforeEach(async () => {
    // The age of a checkpoint is measured with performance.now(), so this clock alone is faked and
    // the waiting in storage code goes on normally.
    vi.useFakeTimers({ toFake: ['performance'] })
    answer.mockReset().mockReturnValue({ data: checkpoint })
    answerRequests({ [PATH]: answer })
    await refreshFinancialCheckpoint()
    // Vitest runs a function returned from beforeEach as the clean-up after the test.
    return () => vi.useRealTimers()
  })

  test('is asked for again after half a minute, and comes again only when it changed', async () => {
    await refreshFinancialCheckpoint()
    // The one call is that of the beforeEach; within 30 seconds the second refresh asks nothing.
    expect(answer).toHaveBeenCalledTimes(1)
    vi.advanceTimersByTime(30_000)
    answer.mockReturnValue(new Response(null, { status: 304 }))
    await refreshFinancialCheckpoint()
    // The 304 has renewed the checkpoint's age, so this refresh sends no request.
    await refreshFinancialCheckpoint()
    expect(answer.mock.calls.map(([{ headers }]) => headers.get('If-None-Match'))).toEqual([null, VALIDATOR])
    expect(balance()).toBe(105)
  })

  test('takes in the records of other devices, and gives way only after another change', async () => {
    const theirs = (seq: number, id: string, fields = {}) => ({
      seq,
      entity_type: 'transaction',
      entity_id: id,
      action: 'UPDATE',
      payload: { ...checkpoint.rows[0], id, version: 1, ...fields },
    })
    // With the half minute over, only the records laid over the checkpoint can still keep it in
    // use.
    vi.advanceTimersByTime(30_000)
    // Version 2 of r2 replaces version 1 instead of adding to it: 100 + 5 + 7 = 112.
    await applyDeltaPage([theirs(4, 'r2'), theirs(5, 'r2', { amount_minor: 700, version: 2 })], 5)
    expect(balance()).toBe(112)
    // Without r1 its 5 is gone: 112 - 5 = 107.
    await applyDeltaPage([{ ...theirs(6, 'r1'), action: 'DELETE', payload: null }], 6)
    expect(balance()).toBe(107)
    await refreshFinancialCheckpoint()
    expect(answer).toHaveBeenCalledTimes(1)

    const renamed = { id: 'cash', name: '零钱', initial_balance_minor: 10_000 }
    // A changed account can't be laid over the checkpoint as a record can, so seq 7 is now
    // required while the checkpoint stands at 3.
    await applyDeltaPage([{ ...theirs(7, 'cash'), entity_type: 'account', payload: renamed }], 7)
    expect(getFinancialProjection()).toMatchObject({ reason: '已发现云端新变更，财务基线待更新' })
    const row = { ...checkpoint.rows[0], id: 'r2', amount_minor: 700, posting_effects: { cash: '700' } }
    // The new checkpoint holds r2 itself, so the balance stays 107 and the records kept beside it
    // are dropped.
    answer.mockReturnValue({ data: { ...checkpoint, snapshot_id: 'sum-2', seq: 7, rows: [row] } })
    await refreshFinancialCheckpoint()
    expect(balance()).toBe(107)
    expect(getProjectionInputs().intents).toEqual([])
  })

  test('gives way to a newer one, which screens hear of', async () => {
    const updated = vi.fn()
    const stop = listen('projection:updated', updated)
    vi.advanceTimersByTime(30_000)
    const accounts = [{ ...checkpoint.accounts[0], initial_balance_minor: 0 }]
    answer.mockReturnValue({ data: { ...checkpoint, snapshot_id: 'sum-2', accounts } })
    await ensureFinancialProjection()
    // ensureFinancialProjection doesn't wait for its refresh, so the event tells when the new
    // figures are in use.
    await until(() => updated.mock.calls.length > 0)
    stop()
    expect(balance()).toBe(5)
  })

  test('gives way to one that another tab has fetched, as soon as someone looks', async () => {
    const accounts = [{ ...checkpoint.accounts[0]!, initial_balance_minor: 0 }]
    // This stores the checkpoint without putting it to use, as a download in another tab would;
    // the figures in memory still come from sum-1.
    await downloadFinancialCheckpoint(
      async () => ({ ...checkpoint, snapshot_id: 'sum-2', accounts }) as never,
    )
    // Reading the assets notices the differing snapshot and loads the stored one, with no further
    // request.
    const assets = live(getAssetsSummarySnapshot)
    await until(() => assets.value?.net_asset === 5)
    expect(answer).toHaveBeenCalledTimes(1)
  })

  test('goes on with all that is recorded here until the next one is in use', async () => {
    await raiseRequiredFinancialSeq(4)
    await createTransaction(LUNCH)
    expect(getFinancialProjection()).toMatchObject({ reason: '已发现云端新变更，财务基线待更新' })
    // 105 - 12.50 = 92.5, worked out from the old checkpoint although seq 4 is required.
    expect(getAssetsSummarySnapshot()).toMatchObject({ net_asset: 92.5, isBehind: true })

    answer.mockReturnValue({ data: { ...checkpoint, snapshot_id: 'sum-2', seq: 4 } })
    const seen = new Set<number | undefined>()
    const refreshed = refreshFinancialCheckpoint().then(() => 'done')
    // Looks again at each turn while the refresh stores the checkpoint and builds its engines. A
    // gap would add undefined to the set, and a forgotten lunch 105.
    while ((await Promise.race([refreshed, nextTurn()])) !== 'done') {
      seen.add(getAssetsSummarySnapshot()?.net_asset)
    }
    expect([...seen]).toEqual([92.5])
    expect(getAssetsSummarySnapshot()).not.toHaveProperty('isBehind')
  })

  test('lets budgets go on too, unless they were changed themselves', async () => {
    const { year, month } = chinaToday()
    const monthly = { book_id: 'book-1', period_type: 'MONTH', year, month, category_id: null }
    const budgets = [{ ...monthly, id: 'b', amount_minor: 9_000, adjusted_minor: 0 }]
    const budget_config = { ...checkpoint.budget_config, budgets }
    vi.advanceTimersByTime(30_000)
    answer.mockReturnValue({ data: { ...checkpoint, snapshot_id: 'sum-2', budget_config } })
    await refreshFinancialCheckpoint()
    // Seq 4 belongs to an account, so the figures fall behind while the budgets themselves still
    // count as current.
    await cacheEntryMetadata('account', [{ id: 'cash', name: '现金' }], undefined, 4)
    await createTransaction({ ...LUNCH, trans_date: formatLocalDate() })
    const thisMonth = () => getProjectedBudgets('MONTH', year, month)
    // 9000 minor units are 90, and 90 - 12.50 = 77.5.
    expect(thisMonth()).toMatchObject({ overall_remaining: 77.5, coverage: { source: 'behind' } })

    // This also raises what the budgets require, so no summary can be given.
    await raiseRequiredFinancialSeq(5)
    expect(thisMonth()).toBeUndefined()
  })

  test('keeps an account with history and a category with a budget', async () => {
    // r1 is booked on cash and budget b belongs to food, while idle has neither records nor a
    // balance.
    await expect(deleteAccount('cash')).rejects.toThrow('完整账本基线中此账户仍有财务历史')
    await expect(deleteCategory('food')).rejects.toThrow('分类仍有预算')
    await expect(deleteAccount('idle')).resolves.toMatchObject({ status: 'local-saved' })
  })

  test('lets a balance be corrected against what the person saw', async () => {
    // The last argument is the balance the person saw, in minor units; the device has 10500.
    await expect(adjustAccountBalance('cash', '90', '', '10000')).rejects.toThrow('余额已变化')
    await expect(adjustAccountBalance('lost', '90')).rejects.toThrow('账户不存在，请重新读取')
    await expect(adjustAccountBalance('cash', '-9007199254740991')).rejects.toThrow()
    expect(await adjustAccountBalance('cash', '-5.5', ' 数过 ', '10500')).toMatchObject({
      current_balance: -5.5,
    })
    expect(balance()).toBe(-5.5)
    // The correction moves the initial balance: -550 less the 500 of r1 gives -1050.
    expect(listOutbox()).toMatchObject([
      { entity_type: 'account_adjust', payload: { result_initial_minor: -1050, remark: '数过' } },
    ])

    const old = { id: 'old', account_id: 'cash', created_at: '2020-01-01T00:00:00.000Z' }
    answerRequests({ 'GET /api/accounts/cash/adjustment-logs': { items: [old] } })
    const { items } = await fetchAdjustmentLogs('cash')
    // The correction still waiting here is put before the server's older entry.
    expect(items).toMatchObject([{ new_balance: '-5.50', state: 'PENDING', local_receipt: true }, old])
    expect(getAdjustmentLogs('cash')).toEqual(items)
  })
})

test('without a checkpoint no balance is corrected', async () => {
  answerRequests({})
  await expect(adjustAccountBalance('cash', '1')).rejects.toThrow('尚未完整下载财务基线')
})
