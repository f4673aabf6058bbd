import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '@/link/test-household'
import type { PortfolioHolding, PortfolioSummary } from '@/protocol/vault'
import { setActiveBook } from '@/storage/active-book'
import { usePortfolioVault } from '../vault/use-portfolio-vault'
import PortfolioSection from './PortfolioSection.vue'

enableAutoUnmount(afterEach)

const SUMMARY = 'GET /api/v1/portfolio/summary'

const bought: PortfolioHolding = {
  id: '1',
  symbol: '8198',
  name: '天天盈1号',
  asset_class: 'WEALTH',
  holding_units: 1000,
  cost_price: 1,
  total_cost: 1000,
  market_value: 1000,
  total_pnl: 0,
  total_pnl_rate: 0,
  daily_pnl: 0,
  daily_pnl_rate: 0,
  current_nav: 1,
  nav_date_label: '2027-01-15 录入净值',
  is_offline: true,
  extra_data: { trade_records: [], yield_records: [] },
  known_days: [],
}

const summaryOf = (...holdings: PortfolioHolding[]): PortfolioSummary => ({
  total_valuation: 1000 * holdings.length,
  daily_pnl: 0,
  daily_pnl_rate: 0,
  total_pnl: 0,
  total_pnl_rate: 0,
  holdings_count: holdings.length,
  holdings,
  distribution: [],
})

beforeEach(async () => {
  emptyDevice()
  answerRequests({})
  await signInHere()
  usePortfolioVault().unlockVault('token')
})

test('what nobody knows is a dash, and no figure is made up', async () => {
  answerRequests({ [SUMMARY]: summaryOf(bought) })
  const section = mount(PortfolioSection)
  expect(section.text()).toContain('投资持仓标的 (—)')
  await until(() => section.find('article').exists())
  const card = section.get('article').text().replaceAll('\u00a0', ' ')
  expect(card).toMatch(/持有—七日年化—持仓成本¥ 1,000.00/)
  expect(card).toMatch(/昨日收益\s*—\s*\(万份 —\)/)
  expect(card).toContain('离线 (01-15净值)')
  expect(section.text()).toContain('按录入净值核算')
})

test('a late answer about another book is not shown, and a lock clears everything', async () => {
  const former = later<PortfolioSummary>()
  answerRequests({
    [SUMMARY]: ({ query }: { query: Record<string, string> }) =>
      query.book_id === 'book-1' ? former.promise : summaryOf({ ...bought, name: '另一本账的黄金' }),
  })
  const section = mount(PortfolioSection)
  setActiveBook('book-2')
  await until(() => section.text().includes('另一本账的黄金'))
  former.settle(summaryOf(bought, { ...bought, id: '2' }))
  await flushPromises()
  expect(section.findAll('article')).toHaveLength(1)

  usePortfolioVault().lockVault()
  await flushPromises()
  expect(section.text()).toBe('')
})

test('a failure keeps what was read before, and a refusal locks', async () => {
  answerRequests({ [SUMMARY]: summaryOf(bought), 'POST /api/v1/portfolio/refresh': {} })
  const section = mount(PortfolioSection)
  await until(() => section.find('article').exists())
  answerRequests({ [SUMMARY]: refusal(500), 'POST /api/v1/portfolio/refresh': {} })
  await section.get('button').trigger('click')
  await until(() => section.text().includes('暂时无法读取持仓'))
  expect(section.findAll('article')).toHaveLength(1)

  answerRequests({ [SUMMARY]: refusal(423) })
  await section.get('[role=alert] button').trigger('click')
  await until(() => section.text() === '')
  expect(usePortfolioVault().isUnlocked.value).toBe(false)
})
