import { formatLocalDate } from '@/ledger/calendar'
import { roundDivide } from '@/ledger/cents'
import { sumExact } from '@/ledger/exact-amounts'
import { tenThousandthsToNumber, toTenThousandths } from '@/ledger/money'
import type { TransactionRow } from '@/ledger/types'
import { areaUnder, placeAmounts, smoothPath, type Place } from '@/ui/charts/curve'
import { isExpense } from './expense-shares'
import type { ReportPeriod } from './report-period'

export interface ReportTrendPoint extends Place {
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

/** The drawing; the line that stands for nothing spent is its `bottom`. */
export const CURVE_BOX = { width: 340, height: 70, left: 12, right: 328, top: 14, bottom: 62 }

/** What was spent in each slot of the period, as a smooth curve. */
export function trendCurve(records: TransactionRow[], period: ReportPeriod): ReportTrendCurve {
  const sums = Array.from({ length: period.slots }, () => 0n)
  for (const record of records.filter(isExpense)) {
    const slot = period.slotOf(record.trans_date ?? '') - 1
    if (slot in sums) sums[slot]! += toTenThousandths(record)
  }
  const amounts = sums.map(tenThousandthsToNumber)
  const today = formatLocalDate()
  const begun = today.startsWith(period.current) ? period.slotOf(today) : period.slots
  const maxSpent = Math.max(...amounts)

  const points = placeAmounts(amounts, CURVE_BOX, [0, maxSpent || 1]).map(({ x, y }, index) => ({
    x: toTenth(x),
    y: toTenth(y),
    xPercent: toTenth((x / CURVE_BOX.width) * 100),
    amount: amounts[index]!,
    label: period.slotName(index + 1),
  }))
  const pathD = smoothPath(points)
  return {
    points,
    pathD,
    areaD: areaUnder(points, pathD, CURVE_BOX.bottom),
    peakPoint: points[amounts.indexOf(maxSpent)]!,
    maxSpent,
    // As in the insights: days to come have cost nothing yet.
    avgSpent: averageOf(sumExact(sums.slice(0, begun)), begun),
    totalSpent: tenThousandthsToNumber(sumExact(sums)),
  }
}

/** With so many digits that half a cent is still half a cent when the screen rounds it. */
const averageOf = (total: bigint, count: number) =>
  Number(`${roundDivide(total, 1_000_000n, BigInt(count))}e-10`)

const toTenth = (value: number) => Math.round(value * 10) / 10
