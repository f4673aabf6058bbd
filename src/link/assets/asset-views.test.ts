import { beforeEach, expect, test, vi } from 'vitest'
import { setActiveBook } from '@/storage/active-book'
import { fetchAssetsChart, getAssetsSummarySnapshot, getCachedAssetsChart } from './asset-views'
import { refreshEntryMetadata } from '../metadata/entry-metadata'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '../test-household'

const CHART = { trend: [], distribution: [], ranking: [], total_asset: 5 }

beforeEach(async () => {
  emptyDevice()
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(true)
  await signInHere()
})

test('the server is asked once for all who wait, and its answer stays for the time without it', async () => {
  const sent = answerRequests({ 'GET /api/assets/chart': CHART })
  expect(await Promise.all([fetchAssetsChart(), fetchAssetsChart()])).toEqual([CHART, CHART])
  expect(sent).toHaveLength(1)

  answerRequests({ 'GET /api/assets/chart': refusal(500) })
  expect(await fetchAssetsChart()).toEqual(CHART)
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  expect(await fetchAssetsChart()).toEqual(CHART)
})

test.each([
  ['资产数据暂时不可用', refusal(500)],
  ['资产响应格式无效', { ...CHART, trend: null }],
])('without an earlier answer it says %s', async (message, reply) => {
  answerRequests({ 'GET /api/assets/chart': reply })
  await expect(fetchAssetsChart()).rejects.toThrow(message)
  expect(getCachedAssetsChart()).toBeUndefined()
})

test('an answer for another book is shown in neither', async () => {
  const reply = later<object>()
  const sent = answerRequests({ 'GET /api/assets/chart': () => reply.promise })
  const chart = fetchAssetsChart()
  await until(() => sent.length > 0)
  setActiveBook('book-2')
  reply.settle(CHART)
  await expect(chart).rejects.toThrow('账号或账本已切换')
  expect(getCachedAssetsChart()).toBeUndefined()
  setActiveBook('book-1')
  expect(getCachedAssetsChart()).toBeUndefined()
})

test('until there is a projection, the balances of the account list are summed up', async () => {
  expect(getAssetsSummarySnapshot()).toBeUndefined()
  answerRequests({
    'GET /api/accounts': [
      { id: 'bank', name: '银行卡', current_balance: 0.1 },
      { id: 'cash', name: '现金', group_type: 'cash', current_balance: 0.2 },
      { id: 'owed', name: '欠款', group_type: 'PAYABLE', current_balance: -7.5 },
      { id: 'system', name: '内部', is_system: 1, current_balance: 99 },
    ],
  })
  await refreshEntryMetadata('accounts')
  const summary = getAssetsSummarySnapshot()
  expect(summary).toMatchObject({ total_asset: 0.3, total_debt: 7.5, net_asset: -7.2 })
  expect(summary?.groups.map(({ group_name }) => group_name)).toEqual(['银行卡', '信用卡与负债', '现金'])
  expect(summary?.local_projection).toBeUndefined()
})
