import type { AnalyticsReport } from '@/ledger/analytics-report'

type RankedCategory = AnalyticsReport['ranking'][number]

export interface DonutSlice {
  color: string
  percentage: number
  /** The length of its arc and of the rest of the ring. */
  strokeDasharray: string
  strokeDashoffset: number
  item: RankedCategory
}

export const RING_RADIUS = 44
const CIRCUMFERENCE = 2 * Math.PI * RING_RADIUS

const CHART_PALETTE = [
  '#6366F1',
  '#10B981',
  '#F97316',
  '#FBBF24',
  '#06B6D4',
  '#F43F5E',
  '#8B5CF6',
  '#EC4899',
  '#14B8A6',
  '#64748B',
]

/** The slices lie one after the other, in the order of the ranking. */
export function drawSlices(ranking: RankedCategory[]): DonutSlice[] {
  let end = 0
  return ranking.map((item, index) => {
    const arc = (item.percentage / 100) * CIRCUMFERENCE
    const start = end
    end += arc
    return {
      color: CHART_PALETTE[index % CHART_PALETTE.length]!,
      percentage: item.percentage,
      strokeDasharray: `${arc.toFixed(2)} ${(CIRCUMFERENCE - arc).toFixed(2)}`,
      strokeDashoffset: 0 - start,
      item,
    }
  })
}
