/*
 * Turns ranking percentages into coloured ring arcs, each keeping the ranking entry it was drawn
 * from.
 */
import type { AnalyticsReport } from '@/ledger/analytics-report'
import { layArcs, type Arc } from '@/ui/charts/ring'

type RankedCategory = AnalyticsReport['ranking'][number]

export interface DonutSlice extends Arc {
  color: string
  percentage: number
  item: RankedCategory
}

/**
 * Colours go by position, not by category, and repeat after ten: index 10 takes colour 0 again.
 */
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
export const drawSlices = (ranking: RankedCategory[]): DonutSlice[] =>
  layArcs(ranking.map(({ percentage }) => percentage)).map((arc, index) => ({
    ...arc,
    color: CHART_PALETTE[index % CHART_PALETTE.length]!,
    percentage: ranking[index]!.percentage,
    item: ranking[index]!,
  }))
