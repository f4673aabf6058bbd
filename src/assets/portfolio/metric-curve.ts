import { formatLocalDate } from '@/ledger/calendar'
import { addDays, daysBetween } from '@/ledger/dates'
import type { HoldingDay, PortfolioHolding } from '@/protocol/vault'
import { areaUnder, placeAmounts, straightPath, type Place } from '@/ui/charts/curve'

export interface Metric {
  /** What it is called in a holding, and in each of its days. */
  key: Exclude<keyof HoldingDay, 'date'>
  tab: string
  label: string
  digits: number
  unit: string
  /** What stands beside the axis; the same as `unit` where it is short. */
  axisUnit: string
  isSigned?: boolean
}

/** In days. */
const SPANS = { '1M': 30, '3M': 90, '1Y': 365, ALL: Infinity }
export type Range = keyof typeof SPANS
export const RANGES: Record<Range, string> = { '1M': '近1月', '3M': '近3月', '1Y': '近1年', ALL: '成立以来' }

export interface CurvePoint extends Place {
  /** `YYYY/MM/DD`. */
  date: string
  displayValue: string
  /** `x` in percent of the drawing. */
  xPercent: number
}

export interface MetricCurve {
  points: CurvePoint[]
  linePath: string
  areaPath: string
  yAxisTicks: { label: string; y: number }[]
  /** `MM/DD`, at the beginning, in the middle and at the end. */
  dates: string[]
}

export const DRAWING = { width: 320, height: 120, left: 36, right: 310, top: 15, bottom: 95 }

const PRICE_NAMES: Partial<Record<PortfolioHolding['asset_class'], [tab: string, label: string]>> = {
  STOCK: ['股价走势', '股价'],
  GOLD: ['金价走势', '金价'],
}

const percent = { unit: '%', axisUnit: '%' }

export const metricsOf = ({ asset_class }: Pick<PortfolioHolding, 'asset_class'>): Metric[] =>
  asset_class === 'WEALTH'
    ? [...YIELD_METRICS, totalMetric('业绩走势')]
    : [...priceMetrics(asset_class), totalMetric('累计收益率')]

const YIELD_METRICS: Metric[] = [
  { key: 'seven_day_apy', tab: '七日年化', label: '七日年化', digits: 3, ...percent },
  { key: 'daily_yield_10k', tab: '万份收益', label: '万份收益', digits: 4, unit: '元', axisUnit: '' },
]

function priceMetrics(kind: PortfolioHolding['asset_class']): Metric[] {
  const [tab, label] = PRICE_NAMES[kind] ?? ['单位净值', '单位净值']
  const [digits, unit] = [kind === 'STOCK' ? 2 : 4, kind === 'GOLD' ? '元/g' : '元']
  return [
    { key: 'current_nav', tab, label, digits, unit, axisUnit: '' },
    { key: 'daily_pnl_rate', tab: '日涨跌幅', label: '日涨跌幅', digits: 2, ...percent, isSigned: true },
  ]
}

const totalMetric = (tab: string): Metric => ({
  key: 'total_pnl_rate',
  tab,
  label: '累计收益率',
  digits: 2,
  ...percent,
  isSigned: true,
})

/** A line from one known day to the next. Where fewer than two are known there is none. */
export function drawCurve(metric: Metric, range: Range, days: HoldingDay[]): MetricCurve | undefined {
  const today = formatLocalDate()
  const known = days.flatMap(({ date, [metric.key]: value }) =>
    value !== undefined && daysBetween(date, today) <= SPANS[range] ? [{ date, value }] : [],
  )
  if (known.length < 2) return undefined
  const first = known[0]!.date
  const span = daysBetween(first, known.at(-1)!.date)
  const values = known.map(({ value }) => value)
  const [lowest, highest] = limitsOf(values)

  const points = placeAmounts(values, DRAWING, [lowest, highest]).map(({ y }, index) => {
    const { date, value } = known[index]!
    const x = round(DRAWING.left + (daysBetween(first, date) / span) * (DRAWING.right - DRAWING.left), 1)
    return {
      date: date.replaceAll('-', '/'),
      displayValue: writeValue(value, metric),
      x,
      y: round(y, 1),
      xPercent: round((x / DRAWING.width) * 100, 2),
    }
  })

  const linePath = straightPath(points)
  return {
    points,
    linePath,
    areaPath: areaUnder(points, linePath, DRAWING.bottom),
    yAxisTicks: [0.9, 0.5, 0.1].map((part) => ({
      label: writeValue(lowest + part * (highest - lowest), metric, metric.axisUnit),
      y: DRAWING.bottom - part * (DRAWING.bottom - DRAWING.top),
    })),
    dates: [0, Math.floor(span / 2), span].map((after) => addDays(first, after).slice(5).replace('-', '/')),
  }
}

/** The shortest range in which there is something to see. */
export const fittingRange = (metric: Metric, days: HoldingDay[]): Range =>
  (Object.keys(SPANS) as Range[]).find((range) => drawCurve(metric, range, days)) ?? '1M'

/** With some air above and below. */
function limitsOf(values: number[]): [lowest: number, highest: number] {
  const lowest = Math.min(...values)
  const highest = Math.max(...values)
  const [from, to] = lowest === highest ? [lowest - 0.01, highest + 0.01] : [lowest, highest]
  const air = 0.12 * (to - from)
  return [from - air, to + air]
}

export const writeValue = (value: number, { digits, isSigned, unit }: Metric, shownUnit = unit) =>
  `${isSigned && value >= 0 ? '+' : ''}${value.toFixed(digits)}${shownUnit}`

const round = (value: number, digits: number) => Number(value.toFixed(digits))
