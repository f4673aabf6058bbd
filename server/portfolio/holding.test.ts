import { expect, test } from 'vitest'
import type { HoldingFields } from '@/protocol/vault'
import { changeHolding, followQuotes, newHolding, redeem, topUp, type Holding } from './holding'
import { describeHolding } from './valuation'

const FUND = { symbol: '501206', name: '创新未来', asset_class: 'FUND' } as const
const WEALTH = { symbol: '8198', name: '天天盈', asset_class: 'WEALTH' } as const

const bought = (fields: HoldingFields) => newHolding(fields, '2026-05-01')
const seen = (holding: Holding, today: string) => describeHolding({ ...holding, id: 'id' }, today)

const wealth = {
  ...WEALTH,
  holding_units: 60_000,
  total_cost: 60_000,
  daily_yield_10k: 0.5068,
  seven_day_apy: 1.85,
  first_purchase_date: '2026-05-01',
}

test('each midnight adds what ten thousand units earn, also on what was earned before', () => {
  const holding = bought(wealth)
  expect(seen(holding, '2026-05-01')).toMatchObject({ market_value: 60_000, daily_pnl: 0, holding_days: 1 })
  expect(seen(holding, '2026-05-01')).toHaveProperty('yesterday_income', undefined)
  expect(seen(holding, '2026-05-02')).toMatchObject({ market_value: 60_003.04, yesterday_income: 3.04 })
  expect(seen(holding, '2027-05-01')).toMatchObject({
    market_value: 61_120.18,
    yesterday_income: 3.1,
    last_yield_date: '2027-04-30',
    holding_days: 365,
    holding_annual_rate: 1.87,
  })
})

test('a new yield counts from its day on, and what was redeemed has been earned all the same', () => {
  const holding = changeHolding(bought(wealth), { daily_yield_10k: 1 }, '2026-05-03')
  expect(seen(holding, '2026-05-04')).toMatchObject({ market_value: 60_012.08, yesterday_income: 6 })
  expect(seen(redeem(holding, 60_006.08, '2026-05-03'), '2026-05-05')).toMatchObject({
    market_value: 0,
    total_pnl: 0,
    accumulated_income: 6.08,
  })
  expect(seen(topUp(holding, 1000, '2026-05-03'), '2026-05-03').market_value).toBe(61_006.08)
})

test("a day's change counts on that day only, and what comes back as it was shown is no news", () => {
  const fund = { ...FUND, holding_units: 100, cost_price: 3, current_nav: 2.5, daily_pnl_rate: 25 }
  const holding = bought(fund)
  expect(seen(holding, '2026-05-01')).toMatchObject({ daily_pnl: 50, nav_date_label: '2026-05-01 录入净值' })
  expect(seen(holding, '2026-05-02')).toMatchObject({ market_value: 250, daily_pnl: 0, daily_pnl_rate: 0 })

  const renamed = changeHolding(
    holding,
    { ...fund, name: '稳健', daily_pnl_rate: 0, issuer: '' },
    '2026-05-02',
  )
  expect(seen(renamed, '2026-05-02')).toMatchObject({
    name: '稳健',
    total_cost: 300,
    nav_date_label: '2026-05-01 录入净值',
  })
})

test('what was bought on a day has no part in the change of that day', () => {
  const fund = bought({ ...FUND, holding_units: 100, cost_price: 1 })
  const quotes = [{ day: '2026-05-02', value: 11n * 10n ** 7n, told_at: 0, before: 10n ** 8n }]
  const entered = changeHolding(fund, { current_nav: 1.1, daily_pnl_rate: 10 }, '2026-05-02')
  for (const risen of [followQuotes(fund, quotes), entered]) {
    expect(seen(topUp(risen, 110, '2026-05-02'), '2026-05-02').daily_pnl).toBe(10)
  }
})

test('an emptied field is empty afterwards, and one that is not named stays', () => {
  const plain = {
    symbol: '8198',
    name: '天天盈',
    asset_class: 'WEALTH',
    holding_units: 100,
    cost_price: 1,
  } as const
  const holding = bought({
    ...plain,
    issuer: '招银理财',
    risk_level: 'R2',
    seven_day_apy: 1.8,
    daily_yield_10k: 0.5,
  })
  const emptied = changeHolding(holding, { name: '', issuer: ' ', seven_day_apy: '' }, '2026-05-01')
  expect(emptied).toMatchObject({
    name: '天天盈',
    risk_level: 'R2',
    daily_yield_10k: holding.daily_yield_10k,
  })
  expect([emptied.issuer, emptied.seven_day_apy]).toEqual([undefined, undefined])
})

test('as long as there is no other trade, a correction also corrects the first purchase', () => {
  const wrong = bought({ ...FUND, holding_units: 100, cost_price: 3 })
  const right = changeHolding(wrong, { holding_units: 200, first_purchase_date: '2026-04-01' }, '2026-05-02')
  const purchase = { date: '2026-04-01', type: '首次申购', units: 200, amount: 600, cost: 3 }
  expect(right.trades).toEqual([purchase])
  const later = changeHolding(topUp(right, 30, '2026-05-02'), { holding_units: 5 }, '2026-05-02')
  expect(later.trades).toEqual([purchase, expect.objectContaining({ type: '追加申购', units: 10 })])
})

test('what was redeemed altogether keeps its name and history, and costs nothing', () => {
  const sold = redeem(bought({ ...FUND, holding_units: 100, cost_price: 3 }), 100, '2026-05-02')
  expect(() => changeHolding(sold, { total_cost: 5 }, '2026-05-02')).toThrow('必须大于 0')
  const renamed = changeHolding(sold, { name: '稳健', cost_price: 3 }, '2026-05-02')
  expect(seen(renamed, '2026-05-02')).toMatchObject({ name: '稳健', total_cost: 0, market_value: 0 })
  expect(seen(topUp(renamed, 30, '2026-05-02'), '2026-05-02')).toMatchObject({
    holding_units: 10,
    total_cost: 30,
  })
})

test('what was traded, quoted, entered or settled is known of its days, and nothing of the days between', () => {
  const quotes = [
    { day: '2026-06-10', value: 15n * 10n ** 7n, told_at: 0, before: 10n ** 8n },
    { day: '2026-04-01', value: 10n ** 8n, told_at: 0 },
  ]
  const fund = bought({ ...FUND, holding_units: 100, cost_price: 2, first_purchase_date: '2026-03-01' })
  expect(seen(fund, '2026-05-20').known_days).toEqual([
    { date: '2026-03-01', current_nav: 2, total_pnl_rate: 0 },
  ])
  expect(seen(followQuotes(fund, quotes), '2026-06-20').known_days).toEqual([
    { date: '2026-03-01', current_nav: 2, total_pnl_rate: 0 },
    { date: '2026-04-01', current_nav: 1, total_pnl_rate: -50 },
    { date: '2026-06-10', current_nav: 1.5, daily_pnl_rate: 50, total_pnl_rate: -25 },
  ])
  // The return of a day before the last trade was that of another position.
  const more = topUp(changeHolding(fund, { current_nav: 4 }, '2026-05-02'), 400, '2026-05-03')
  expect(seen(more, '2026-05-03').known_days).toEqual([
    { date: '2026-03-01', current_nav: 2 },
    { date: '2026-05-02', current_nav: 4, daily_pnl_rate: 0 },
    { date: '2026-05-03', current_nav: 4, total_pnl_rate: 33.33 },
  ])

  const rates = { seven_day_apy: 1.85, daily_yield_10k: 0.5068 }
  expect(seen(bought(wealth), '2026-05-02').known_days).toEqual([
    { date: '2026-05-01', ...rates, total_pnl_rate: 0 },
    { date: '2026-05-02', ...rates, total_pnl_rate: 0.01 },
  ])
})
