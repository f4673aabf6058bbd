import { flushPromises, mount } from '@vue/test-utils'
import { effectScope, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { formatLocalDate } from '@/ledger/calendar'
import { createTransaction } from '@/link/records/entries'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '@/link/test-household'
import { setActiveBook } from '@/storage/active-book'
import { raiseRequiredFinancialSeq } from '@/storage/checkpoint-download'
import { cacheEntryMetadata } from '@/storage/intake'
import { useAccount } from './accounts/use-account'
import AssetManagerView from './AssetManagerView.vue'
import { useAssetFigures } from './use-asset-figures'

const CHECKPOINT = 'GET /api/sync/financial-checkpoint'
const SUMMARY = 'GET /api/assets/summary'

const cash = { id: 'cash', book_id: 'book-1', name: '现金', initial_balance_minor: 10_000 }
const checkpoint = {
  book_id: 'book-1',
  snapshot_id: 'sum-1',
  seq: 1,
  currency: 'CNY',
  total: 0,
  has_more: false,
  budget_schema: 1,
  budget_config: { version: 1, categories: [], budgets: [], adjustments: [] },
  accounts: [cash],
  rows: [],
}
const worth = (net_asset: number) => ({ net_asset, total_asset: net_asset, total_debt: 0, groups: [] })

let screen: EffectScope

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  await cacheEntryMetadata('account', [{ ...cash, current_balance: 1 }])
})
afterEach(() => screen.stop())

function open() {
  screen = effectScope()
  const { figures, loadData } = screen.run(useAssetFigures)!
  return { shown: () => figures.value.summary?.net_asset, loadData }
}

test("the device's figures show at once, the server's when they come, and stay when it fails", async () => {
  answerRequests({ [SUMMARY]: worth(2) })
  const { shown, loadData } = open()
  expect(shown()).toBe(1)
  await until(() => shown() === 2)
  answerRequests({ [SUMMARY]: refusal(500) })
  await loadData()
  expect(shown()).toBe(2)
})

test('figures that the device works out itself follow each record, and need no server', async () => {
  answerRequests({ [CHECKPOINT]: { data: checkpoint } })
  const { shown, loadData } = open()
  await until(() => shown() === 100)
  await createTransaction({
    type: 'EXPENSE',
    amount: '30',
    trans_date: formatLocalDate(),
    account_id: 'cash',
  })
  await flushPromises()
  expect(shown()).toBe(70)
  const sent = answerRequests({})
  await loadData()
  expect(sent.filter(({ path }) => path.startsWith('/api/assets'))).toEqual([])
})

test('while the next figures are awaited, the page of an account shows the same balance as the list', async () => {
  answerRequests({ [CHECKPOINT]: { data: checkpoint } })
  const { shown } = open()
  await until(() => shown() === 100)
  answerRequests({})
  await raiseRequiredFinancialSeq(2)
  const { account } = screen.run(() => useAccount('cash'))!
  expect([shown(), account.value?.current_balance]).toEqual([100, 100])
})

test('another book never shows the figures of the one before', async () => {
  const reply = later<object>()
  const sent = answerRequests({ [SUMMARY]: () => reply.promise })
  const { shown } = open()
  await until(() => sent.some(({ path }) => path === '/api/assets/summary'))
  const next = later<object>()
  answerRequests({ [SUMMARY]: () => next.promise })
  setActiveBook('book-2')
  await flushPromises()
  expect(shown()).toBeUndefined()
  reply.settle(worth(2))
  await flushPromises()
  expect(shown()).toBeUndefined()
  next.settle(worth(3))
  await until(() => shown() !== undefined)
  expect(shown()).toBe(3)
})

test('of sums too large to be shown, the page says so, in place of figures and beside older ones', async () => {
  const rich = [
    { ...cash, initial_balance_minor: Number.MAX_SAFE_INTEGER },
    { ...cash, id: 'safe', initial_balance_minor: 1 },
  ]
  const tooLarge = refusal(422, { detail: '财务合计超出安全展示范围' })
  const answers = { [CHECKPOINT]: { data: { ...checkpoint, accounts: rich } }, [SUMMARY]: tooLarge }
  answerRequests(answers)
  const page = mount(AssetManagerView)
  screen = effectScope()
  await until(() => page.text().includes('财务合计超出安全展示范围'))
  expect(page.text()).toContain('最近获取的资产余额')

  await cacheEntryMetadata('account', [])
  await flushPromises()
  expect(page.get('[role=alert]').text()).toBe('财务合计超出安全展示范围')
  page.unmount()
})
