import { expect, test } from 'vitest'
import type { PortfolioHolding } from '@/protocol/vault'
import { drawCurve, metricsOf, type Range } from './metric-curve'

const holding = (fields: Partial<PortfolioHolding>) =>
  ({
    asset_class: 'WEALTH',
    total_pnl_rate: 0,
    daily_pnl_rate: 0,
    current_nav: 1,
    ...fields,
  }) as PortfolioHolding

function draw(fields: Partial<PortfolioHolding>, key: string, range: Range = '1M') {
  const held = holding(fields)
  return drawCurve(
    metricsOf(held).find((metric) => metric.key === key)!,
    range,
    held,
  )
}

test.each<[Partial<PortfolioHolding>, string, string]>([
  [{ seven_day_apy: 2.1 }, 'seven_day', '2.100%'],
  [{ daily_yield_10k: 0.5068 }, 'per_10k', '0.5068元'],
  [{}, 'nav_trend', '+0.00%'],
  [{ total_pnl_rate: -6.54 }, 'nav_trend', '-6.54%'],
  [{ asset_class: 'GOLD', current_nav: 582 }, 'unit_nav', '582.0000元/g'],
  [{ asset_class: 'STOCK', current_nav: 1520 }, 'unit_nav', '1520.00元'],
  [{ asset_class: 'FUND', daily_pnl_rate: 0.45 }, 'daily_rate', '+0.45%'],
])('of %o the curve of %s ends at %s', (fields, key, last) => {
  const { points } = draw(fields, key)!
  expect(points.at(-1)!.displayValue).toBe(last)
  expect(Math.min(...points.map(({ y }) => y))).toBeGreaterThanOrEqual(15)
  expect(Math.max(...points.map(({ y }) => y))).toBeLessThanOrEqual(95)
})

test('what nobody knows has no curve', () => {
  expect(draw({}, 'seven_day')).toBeUndefined()
})

test.each<[number | undefined, number, string]>([
  [undefined, 30, '2026/12/15'],
  [10, 30, '2026/12/15'],
  [1000, 36, '2024/04/19'],
])('held for %s days, all of the time has %i points since %s', (holding_days, count, since) => {
  const { points } = draw({ holding_days, last_yield_date: '2027-01-14' }, 'nav_trend', 'ALL')!
  expect([points.length, points[0]!.date, points.at(-1)!.date]).toEqual([count, since, '2027/01/14'])
})
