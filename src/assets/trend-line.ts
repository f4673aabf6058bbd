import type { AssetChart } from '@/ledger/assets/asset-chart'

export interface TrendPoint {
  x: number
  y: number
  label: string
  amount: number
}

const TOP = 20
const BOTTOM = 85

/** Places the amounts in a drawing 320 wide and 100 high. Its lower line is zero, or the deepest debt. */
export function placeTrend(trend: AssetChart['trend']): TrendPoint[] {
  const amounts = trend.map(({ amount }) => amount)
  const lowest = Math.min(0, ...amounts)
  const span = Math.max(1, Math.max(...amounts) - lowest)
  return trend.map(({ date_label, amount }, index) => ({
    x: trend.length === 1 ? 160 : (index / (trend.length - 1)) * 300 + 10,
    y: BOTTOM - ((amount - lowest) / span) * (BOTTOM - TOP),
    label: date_label,
    amount,
  }))
}

export const linePath = (points: TrendPoint[]) =>
  points.map(({ x, y }, index) => `${index ? 'L' : 'M'} ${x} ${y}`).join(' ')
