/*
 * Compares what the server says about assets with what a device works out from a downloaded
 * checkpoint, then checks the chart alone with hand-made accounts and month sums. The first test
 * runs over HTTP for currencies with two, no and three decimals. The second needs no server.
 */
import { expect, test } from 'vitest'
import { formatMinorUnits } from '@/ledger/money'
import { computeFinancialProjection } from '@/ledger/projection/financial-projection'
import type { ProjectedAccount } from '@/ledger/assets/asset-summary'
import { downloadCheckpoint, NOTHING_LOCAL } from '../testing/checkpoint'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'
import { buildAssetChart, type MonthSum } from './asset-chart'

/**
 * Shared by the three currencies, each of which opens a book of its own.
 */
const household = await startHousehold()
const person = await household.register()

test.each(['CNY', 'JPY', 'KWD'])('in %s the server and a device see the same assets', async (currency) => {
  const { body: book } = await person.post('/api/books', { name: currency, currency })
  const device = await openDevice(person, book.id, currency)
  const [, bank] = device.accounts
  // The debt is given twice, as a decimal in the currency and in minor units, and both must mean
  // the same amount.
  const debt = { initial_balance: formatMinorUnits(-70001, currency), initial_balance_minor: -70001 }
  const card = { name: '信用卡', type: 'CREDIT_CARD', group_type: 'PAYABLE', ...debt }
  const { codes } = await device.push(
    device.event('account', 'CREATE', { id: 'card', data: card }),
    device.event('transaction', 'CREATE', device.record({ amount_minor: 12345 })),
    device.event(
      'transaction',
      'CREATE',
      device.record({ amount_minor: 777, type: 'INCOME', account_id: 'card' }),
    ),
    device.event('transaction', 'CREATE', device.transfer({ amount_minor: 999 })),
    device.event(
      'transaction',
      'CREATE',
      device.record({ account_id: bank!.id, is_initial: 1, type: 'INCOME' }),
    ),
  )
  expect(codes).toEqual([])
  // Nothing local is added, so the device counts from the same records as the server.
  const local = computeFinancialProjection(await downloadCheckpoint(person, device), NOTHING_LOCAL)
  const { body: summary } = await person.get(`/api/assets/summary?book_id=${book.id}`)
  // `local_projection` is taken over from the device and therefore not compared. The round trip
  // through JSON drops undefined fields, as the response has done.
  expect({ ...summary, local_projection: local.summary.local_projection }).toEqual(
    JSON.parse(JSON.stringify(local.summary)),
  )
  const { body: accounts } = await person.get(`/api/accounts?book_id=${book.id}`)
  expect(accounts.map(({ current_balance }: ProjectedAccount) => current_balance)).toEqual(
    local.accounts.map(({ current_balance }) => current_balance),
  )
  const chart = (await person.get(`/api/assets/chart?book_id=${book.id}`)).body
  expect(chart.total_asset).toBe(summary.total_asset)
  // The last point of the trend is the present month, so it must equal the total of today.
  expect(chart.trend.at(-1).amount).toBe(summary.total_asset)
})

/**
 * `balance` is in minor units with two decimals, as in CNY.
 */
const account = (id: string, group_type: string, balance: number): ProjectedAccount => ({
  id,
  name: id,
  group_type,
  initial_balance_minor: 10000,
  current_balance: balance / 100,
  current_balance_minor: String(balance),
})
const booked = (month: string, account_id: string, amount: bigint): MonthSum => ({
  month,
  account_id,
  type: 'EXPENSE',
  amount_minor: amount,
})

test('the chart follows the assets month by month', () => {
  const accounts = [
    account('cash', 'CASH', 4000),
    account('bank', 'DEBIT', 8000),
    account('card', 'CREDIT', -5000),
  ]
  // All are expenses, so going back in time adds them again. The one from December lies before the
  // first month shown and changes no point.
  const records = [
    booked('2025-12', 'cash', 1000n),
    booked('2026-02', 'cash', 5000n),
    booked('2026-03', 'bank', 2000n),
    booked('2026-03', 'card', 15000n),
  ]
  // Today 40 + 80 = 120, the debt on the card left out. Before March the bank held 100, and the
  // card stood at -50 + 150 = 100, which makes it an asset then: 40 + 100 + 100 = 240. Before
  // February cash held 50 more, hence 290.
  expect(buildAssetChart(accounts, records, '2026-03-10', 'CNY')).toEqual({
    total_asset: 120,
    trend: [
      { date_label: '1月', amount: 290 },
      { date_label: '2月', amount: 240 },
      { date_label: '3月', amount: 120 },
    ],
    distribution: [
      { name: '银行卡', percentage: 66.7, color: expect.any(String) },
      { name: '现金', percentage: 33.3, color: expect.any(String) },
    ],
    ranking: [
      { name: 'bank', amount: 80, percentage: 66.7 },
      { name: 'cash', amount: 40, percentage: 33.3 },
    ],
  })
})
