import { beforeEach, expect, test, vi } from 'vitest'
import type { HoldingDay } from '@/protocol/vault'
import { drawCurve, fittingRange, metricsOf, type Range } from './metric-curve'

beforeEach(() => void vi.useFakeTimers({ now: new Date('2027-01-15T12:00+08:00') }))

const FUND: HoldingDay[] = [
  { date: '2026-03-02', current_nav: 2.1034, total_pnl_rate: 0 },
  { date: '2027-01-05', current_nav: 1.8104, total_pnl_rate: -13.93 },
  { date: '2027-01-15', current_nav: 1.8034, daily_pnl_rate: -0.39, total_pnl_rate: -14.26 },
]

const metric = (name: string, asset_class: 'FUND' | 'GOLD' | 'STOCK' = 'FUND') =>
  metricsOf({ asset_class }).find(({ tab }) => tab === name)!

const draw = (name: string, range: Range) => drawCurve(metric(name), range, FUND)

test('a curve goes through what is known, and lies where the days lie', () => {
  const { points, dates } = draw('单位净值', 'ALL')!
  expect(points.map(({ date, displayValue }) => [date, displayValue])).toEqual([
    ['2026/03/02', '2.1034元'],
    ['2027/01/05', '1.8104元'],
    ['2027/01/15', '1.8034元'],
  ])
  expect(points.map(({ x }) => x)).toEqual([36, 301.4, 310])
  expect(points[0]!.y).toBeLessThan(points[1]!.y)
  expect(dates).toEqual(['03/02', '08/08', '01/15'])
})

test('where fewer than two days are known there is no curve', () => {
  expect(draw('单位净值', '1M')!.points).toHaveLength(2)
  expect(draw('日涨跌幅', 'ALL')).toBeUndefined()
  const bought = [FUND[0]!, FUND[2]!]
  expect(drawCurve(metric('累计收益率'), '3M', bought)).toBeUndefined()
  expect(fittingRange(metric('累计收益率'), bought)).toBe('1Y')
})
