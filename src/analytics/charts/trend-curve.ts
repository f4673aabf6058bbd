import type { AnalyticsReport } from '@/ledger/analytics-report'

export type TrendEntry = AnalyticsReport['trend'][number]

/** A place in a drawing 320 wide and 120 high; `y` grows downwards. */
export interface Place {
  x: number
  y: number
}

export interface TrendPoint extends Place {
  amount: number
  isMax: boolean
  raw: TrendEntry
}

export const BOX = { width: 320, height: 120 }
const LEFT = 12
const WIDTH = 296
const ZERO = 108
const HEIGHT = 88
const FLOOR = 115

const BEND = 0.16
const MOST_LABELS = 8

/** The top of the drawing. Amounts below one are not blown up. */
const topOf = (trend: TrendEntry[]) => Math.max(1, ...trend.map(({ amount }) => amount))

export function placePoints(trend: TrendEntry[]): TrendPoint[] {
  const top = topOf(trend)
  return trend.map((raw, index) => ({
    x: trend.length > 1 ? LEFT + (index / (trend.length - 1)) * WIDTH : BOX.width / 2,
    y: ZERO - (raw.amount / top) * HEIGHT,
    amount: raw.amount,
    isMax: raw.amount > 0 && raw.amount === top,
    raw,
  }))
}

/** The height of the average line; without an average there is none. */
export const placeAverage = ({ trend, avg_amount }: Pick<AnalyticsReport, 'trend' | 'avg_amount'>) =>
  trend.length && avg_amount ? ZERO - (avg_amount / topOf(trend)) * HEIGHT : undefined

/** A curve through all points. Between two of them it stays between their heights. */
export function smoothPath(points: Place[]): string {
  if (points.length < 3) return points.map(({ x, y }, index) => `${index ? 'L' : 'M'} ${x} ${y}`).join(' ')
  const [first, ...others] = points
  const curves = others.map((to, index) => {
    const from = points[index]!
    const before = points[index - 1] ?? from
    const after = points[index + 2] ?? to
    const within = (y: number) => Math.min(Math.max(y, Math.min(from.y, to.y)), Math.max(from.y, to.y))
    const leaving = { x: from.x + (to.x - before.x) * BEND, y: within(from.y + (to.y - before.y) * BEND) }
    const arriving = { x: to.x - (after.x - from.x) * BEND, y: within(to.y - (after.y - from.y) * BEND) }
    return `C ${[leaving, arriving, to].map((place) => written(place, ',')).join(' ')}`
  })
  return [`M ${written(first!, ' ')}`, ...curves].join(' ')
}

const written = ({ x, y }: Place, between: string) => x.toFixed(1) + between + y.toFixed(1)

/** Where the line has come to by now, unless something is booked for a later time. */
export const presentEnd = (points: TrendPoint[], now: string) =>
  points.filter(({ raw, amount }) => amount || raw.full_date <= now).at(-1)?.x ?? 0

/** What lies under the line. */
export const areaUnder = (points: Place[], line = smoothPath(points)) =>
  points.length
    ? `${line} L ${points.at(-1)!.x.toFixed(1)} ${FLOOR} L ${points[0]!.x.toFixed(1)} ${FLOOR} Z`
    : ''

/** The entries that are named under the drawing. */
export function sampleEntries(trend: TrendEntry[]): TrendEntry[] {
  if (trend.length <= MOST_LABELS) return trend
  const step = Math.floor(trend.length / 5)
  return trend.filter((_, index) => index % step === 0 || index === trend.length - 1)
}

/** The point under a position from 0, at the left edge, to 1. */
export function nearestPoint(points: Place[], position: number): number {
  const x = LEFT + Math.min(1, Math.max(0, position)) * WIDTH
  const distances = points.map((point) => Math.abs(point.x - x))
  return distances.indexOf(Math.min(...distances))
}
