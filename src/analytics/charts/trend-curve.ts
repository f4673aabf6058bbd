import type { AnalyticsReport } from '@/ledger/analytics-report'
import { placeAmounts, type Place } from '@/ui/charts/curve'

export type TrendEntry = AnalyticsReport['trend'][number]

export interface TrendPoint extends Place {
  amount: number
  isMax: boolean
  raw: TrendEntry
}

export const BOX = { width: 320, height: 120, left: 12, right: 308, top: 20, bottom: 108 }
/** The colour under the line goes on a little below nothing. */
export const FLOOR = 115

const MOST_LABELS = 8

/** The top of the drawing. Amounts below one are not blown up. */
const topOf = (trend: TrendEntry[]) => Math.max(1, ...trend.map(({ amount }) => amount))

export function placePoints(trend: TrendEntry[]): TrendPoint[] {
  const top = topOf(trend)
  const amounts = trend.map(({ amount }) => amount)
  return placeAmounts(amounts, BOX, [0, top]).map((place, index) => ({
    ...place,
    amount: amounts[index]!,
    isMax: amounts[index]! > 0 && amounts[index] === top,
    raw: trend[index]!,
  }))
}

/** The height of the average line; without an average there is none. */
export const placeAverage = ({ trend, avg_amount }: Pick<AnalyticsReport, 'trend' | 'avg_amount'>) =>
  trend.length && avg_amount ? placeAmounts([avg_amount], BOX, [0, topOf(trend)])[0]!.y : undefined

/** Where the line has come to by now, unless something is booked for a later time. */
export const presentEnd = (points: TrendPoint[], now: string) =>
  points.filter(({ raw, amount }) => amount || raw.full_date <= now).at(-1)?.x ?? 0

/** The entries that are named under the drawing. */
export function sampleEntries(trend: TrendEntry[]): TrendEntry[] {
  if (trend.length <= MOST_LABELS) return trend
  const step = Math.floor(trend.length / 5)
  return trend.filter((_, index) => index % step === 0 || index === trend.length - 1)
}
