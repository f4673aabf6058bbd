import { describe, expect, test } from 'vitest'
import { drawShares } from '@/ledger/assets/asset-chart'
import { drawTrend, readHistory } from '@/ledger/assets/asset-history'
import { debtRatio, sumAccounts, type AssetSide, type GroupedAccount } from '@/ledger/assets/asset-totals'

const account = (group_type: string, current_balance: number, opening = 0): GroupedAccount => ({
  id: group_type,
  name: group_type,
  group_type,
  group_name: `${group_type} 组`,
  initial_balance_minor: opening,
  current_balance,
  current_balance_minor: '',
})

const fact = (trans_date: string, posting_effects: Record<string, string>) => ({
  trans_date,
  posting_effects,
})

const SIDES: AssetSide[] = ['asset', 'debt', 'net']

test.each<[string, GroupedAccount[], boolean, number[]]>([
  ['nothing at all', [], true, [0, 0, 0]],
  ['a sum that floats would spoil', [account('CASH', 0.1), account('DEBIT', 0.2)], true, [0.3, 0, 0.3]],
  ['fils', [account('CASH', 1.234), account('DEBIT', -0.001)], true, [1.234, 0.001, 1.233]],
  ['a card paid too much', [account('CREDIT', 20)], true, [20, 0, 20]],
  ['an overdrawn bank account', [account('DEBIT', -30), account('CASH', 10)], true, [10, 30, -20]],
  ['money lent', [account('RECEIVABLE', 300), account('CASH', 200)], true, [500, 0, 500]],
  ['money lent, left out', [account('RECEIVABLE', 300), account('CASH', 200)], false, [200, 0, 200]],
  ['a debt among what was lent, left out', [account('RECEIVABLE', -50)], false, [0, 50, -50]],
])('assets, debts and what is left: %s', (_, accounts, withReceivables, sums) => {
  expect(SIDES.map((side) => sumAccounts(accounts, { side, withReceivables }))).toEqual(sums)
})

test.each([
  [17.84, 100, '17.8'],
  [50.06, 100, '50.1'],
  [2000, 100, '999.0'],
  [50, 0, '0.0'],
])('debts of %d on assets of %d are %s percent', (debts, assets, ratio) => {
  expect(debtRatio(debts, assets)).toBe(ratio)
})

describe('the charts', () => {
  const counting = { side: 'net' as const, withReceivables: true }

  test('the ring of what is left shares out what is owned; a debt has its place among the accounts', () => {
    const { total_asset, distribution, ranking } = drawShares(
      [account('CASH', 200), account('DEBIT', 600), account('CREDIT', -400), account('VIRTUAL', 0)],
      counting,
    )
    expect(total_asset).toBe(400)
    expect(distribution.map(({ name, percentage }) => [name, percentage])).toEqual([
      ['DEBIT 组', 75],
      ['CASH 组', 25],
    ])
    expect(ranking.map(({ amount, percentage }) => [amount, percentage])).toEqual([
      [600, 75],
      [-400, undefined],
      [200, 25],
    ])
  })

  test('the trend runs from the first month with records to this one', () => {
    const rows = [
      fact('2026-11-30', { CASH: '-1000' }),
      fact('2026-11-02', { CASH: '500', DEBIT: '200' }),
      fact('2027-02-01', { CASH: '-9000' }),
    ]
    const history = readHistory(rows)
    // 5.00 were spent that the server has not booked yet.
    const accounts = [account('CASH', 0, 10000), account('DEBIT', 2)]
    const trendOf = (year: number) =>
      drawTrend(accounts, history, counting, { year, thisMonth: '2027-03', minorUnits: 100 }).map(
        ({ date_label, amount }) => [date_label, amount],
      )
    expect(trendOf(2025)).toEqual([])
    expect(trendOf(2026)).toEqual([
      ['11月', 97],
      ['12月', 97],
    ])
    expect(trendOf(2027)).toEqual([
      ['1月', 97],
      ['2月', 7],
      ['3月', 2],
    ])
  })

  test('with nothing but records of days to come, there is still what there is now', () => {
    const time = { year: 2027, thisMonth: '2027-03', minorUnits: 100 }
    const history = readHistory([fact('2027-04-01', { CASH: '-100' })])
    expect(drawTrend([account('CASH', 9)], history, counting, time)).toEqual([
      { date_label: '3月', amount: 9 },
    ])
  })
})
