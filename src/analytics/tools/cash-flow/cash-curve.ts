import { areaUnder, placeAmounts, straightPath } from '@/ui/charts/curve'
import type { CashFlowProjection, CashFlowRow } from './cash-flow'

export const BOX = { width: 320, height: 120 }
const PLOT = { left: 0, right: BOX.width, top: 4, bottom: BOX.height }
/** Named months lie at least this part of the width apart. */
const LABEL_GAP = 0.25

/** The cash at the end of each month, and the line below which it should not fall. */
export function drawCash({ rows, scenario }: CashFlowProjection) {
  const balances = rows.map(({ closing }) => Number(closing))
  const reserve = Number(scenario.reserve)
  const lowest = Math.min(0, ...balances)
  const range: [number, number] = [lowest, Math.max(lowest + 1, reserve, ...balances)]
  const points = placeAmounts(balances, PLOT, range)
  const line = straightPath(points)
  return {
    points,
    line,
    area: areaUnder(points, line, PLOT.bottom),
    reserveY: placeAmounts([reserve], PLOT, range)[0]!.y,
    /** Where the cash is lowest. */
    lowest: points[balances.indexOf(Math.min(...balances))]!,
    months: namedMonths(rows).map((index) => ({ label: rows[index]!.month, x: points[index]!.x })),
  }
}

/** The first month and the last, and each January between them for which there is room. */
export function namedMonths(rows: Pick<CashFlowRow, 'month'>[]): number[] {
  const last = rows.length - 1
  const named = [0]
  rows.forEach(({ month }, index) => {
    const room = Math.min(index - named.at(-1)!, last - index)
    if (month.endsWith('-01') && room > last * LABEL_GAP) named.push(index)
  })
  return last ? [...named, last] : named
}
