import type { AssetChart } from '@/ledger/assets/asset-chart'
import { placeAmounts, type Place } from '@/ui/charts/curve'

export interface TrendPoint extends Place {
  label: string
  amount: number
}

const PLOT = { left: 10, right: 310, top: 20, bottom: 85 }

/** Places the amounts in a drawing 320 wide and 100 high. Its lower line is zero, or the deepest debt. */
export function placeTrend(trend: AssetChart['trend']): TrendPoint[] {
  const amounts = trend.map(({ amount }) => amount)
  const lowest = Math.min(0, ...amounts)
  const highest = Math.max(lowest + 1, ...amounts)
  return placeAmounts(amounts, PLOT, [lowest, highest]).map((place, index) => ({
    ...place,
    label: trend[index]!.date_label,
    amount: amounts[index]!,
  }))
}
