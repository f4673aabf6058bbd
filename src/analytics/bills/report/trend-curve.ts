import { tenThousandthsToNumber, toTenThousandths } from '@/ledger/money'
import type { TransactionRow } from '@/ledger/types'
import { isExpense } from './expense-shares'
import type { ReportPeriod } from './report-period'

export interface ReportTrendPoint {
  x: number
  y: number
  xPercent: number
  amount: number
  label: string
}

export interface ReportTrendCurve {
  points: ReportTrendPoint[]
  pathD: string
  areaD: string
  peakPoint: ReportTrendPoint
  maxSpent: number
  avgSpent: number
  totalSpent: number
}

/** The drawing, and the line that stands for nothing spent. */
export const CURVE_BOX = { width: 340, height: 70, top: 14, baseline: 62, side: 12 }
const { width, top, baseline, side } = CURVE_BOX
const PLOT_WIDTH = width - 2 * side

/** What was spent in each slot of the period, as a smooth curve. */
export function trendCurve(records: TransactionRow[], period: ReportPeriod): ReportTrendCurve {
  const sums = Array.from({ length: period.slots }, () => 0n)
  for (const record of records.filter(isExpense)) {
    const slot = period.slotOf(record.trans_date ?? '') - 1
    if (slot in sums) sums[slot]! += toTenThousandths(record)
  }
  const amounts = sums.map(tenThousandthsToNumber)
  const totalSpent = tenThousandthsToNumber(sums.reduce((total, sum) => total + sum, 0n))
  const maxSpent = Math.max(...amounts)
  const scale = maxSpent ? (baseline - top) / maxSpent : 1

  const points = amounts.map((amount, index): ReportTrendPoint => {
    const x = toTenth(side + (index / (amounts.length - 1)) * PLOT_WIDTH)
    return {
      x,
      y: toTenth(baseline - amount * scale),
      xPercent: toTenth((x / width) * 100),
      amount,
      label: period.slotName(index + 1),
    }
  })
  const pathD = drawCurve(points)
  return {
    points,
    pathD,
    areaD: `${pathD} L ${written(points.at(-1)!.x)} ${baseline} L ${written(points[0]!.x)} ${baseline} Z`,
    peakPoint: points[amounts.indexOf(maxSpent)]!,
    maxSpent,
    avgSpent: totalSpent / period.slots,
    totalSpent,
  }
}

/** The point nearest to a place in the drawing, from 0 at its left edge to 1 at its right one. */
export function pointNear(points: ReportTrendPoint[], place: number): ReportTrendPoint {
  const x = side + Math.min(1, Math.max(0, place)) * PLOT_WIDTH
  const distanceOf = (point: ReportTrendPoint) => Math.abs(point.x - x)
  return points.reduce((nearest, point) => (distanceOf(point) < distanceOf(nearest) ? point : nearest))
}

/** Each stretch leaves a point in the direction in which its neighbours lie. */
function drawCurve(points: ReportTrendPoint[]): string {
  const stretches = points.slice(1).map((to, index) => {
    const from = points[index]!
    const before = points[index - 1] ?? from
    const after = points[index + 2] ?? to
    const bends = [
      [from.x + (to.x - before.x) / 6, from.y + (to.y - before.y) / 6],
      [to.x - (after.x - from.x) / 6, to.y - (after.y - from.y) / 6],
      [to.x, to.y],
    ]
    return `C ${bends.map((bend) => bend.map(written).join(' ')).join(', ')}`
  })
  return [`M ${written(points[0]!.x)} ${written(points[0]!.y)}`, ...stretches].join(' ')
}

const toTenth = (value: number) => Math.round(value * 10) / 10
const written = (value: number) => value.toFixed(1)
