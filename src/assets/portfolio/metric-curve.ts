import { deviceDate } from '@/ledger/calendar'
import { DAY_MS } from '@/ledger/dates'
import type { PortfolioHolding } from '@/protocol/vault'
import { areaUnder, placeAmounts, straightPath, type Place } from '@/ui/charts/curve'

// Nobody keeps the history of these figures. The curve only gives an idea of how such a figure moves, and its last point
// is the one that is true.

export interface Metric {
  key: string
  tab: string
  label: string
  /** What is true today; without it there is no curve. */
  current?: number
  /** An earlier value, `t` of the way from the first point to the last. */
  imagine: (current: number, t: number, wave: number) => number
  digits: number
  unit: string
  /** What stands beside the axis; the same as `unit` where it is short. */
  axisUnit: string
  isSigned?: boolean
}

export const RANGES = { '1M': '近1月', '3M': '近3月', '1Y': '近1年', ALL: '成立以来' }
export type Range = keyof typeof RANGES

export interface CurvePoint extends Place {
  /** `YYYY/MM/DD`, and the same without the year. */
  date: string
  displayDate: string
  value: number
  displayValue: string
  /** `x` in percent of the drawing. */
  xPercent: number
}

export interface MetricCurve {
  points: CurvePoint[]
  linePath: string
  areaPath: string
  yAxisTicks: { label: string; y: number }[]
}

export const DRAWING = { width: 320, height: 120, left: 36, right: 310, top: 15, bottom: 95 }

const PRICE_NAMES: Partial<Record<PortfolioHolding['asset_class'], [tab: string, label: string]>> = {
  STOCK: ['股价走势', '股价'],
  GOLD: ['金价走势', '金价'],
}

const percent = { unit: '%', axisUnit: '%' }

export const metricsOf = (holding: PortfolioHolding): Metric[] =>
  holding.asset_class === 'WEALTH'
    ? [...yieldMetrics(holding), totalMetric(holding, '业绩走势')]
    : [...priceMetrics(holding), totalMetric(holding, '累计收益率')]

const yieldMetrics = ({ seven_day_apy, daily_yield_10k }: PortfolioHolding): Metric[] => [
  {
    key: 'seven_day',
    tab: '七日年化',
    label: '七日年化',
    current: seven_day_apy,
    imagine: (current, t, wave) => current + wave * (1 - 0.3 * t),
    digits: 3,
    ...percent,
  },
  {
    key: 'per_10k',
    tab: '万份收益',
    label: '万份收益',
    current: daily_yield_10k,
    imagine: (current, t, wave) => current + 0.01 * wave * (1 - 0.3 * t),
    digits: 4,
    unit: '元',
    axisUnit: '',
  },
]

function priceMetrics({ asset_class, current_nav, daily_pnl_rate }: PortfolioHolding): Metric[] {
  const [tab, label] = PRICE_NAMES[asset_class] ?? ['单位净值', '单位净值']
  return [
    {
      key: 'unit_nav',
      tab,
      label,
      current: current_nav,
      imagine: (current, t, wave) => current * (0.95 + 0.05 * t + 0.03 * wave),
      digits: asset_class === 'STOCK' ? 2 : 4,
      unit: asset_class === 'GOLD' ? '元/g' : '元',
      axisUnit: '',
    },
    {
      key: 'daily_rate',
      tab: '日涨跌幅',
      label: '日涨跌幅',
      current: daily_pnl_rate,
      imagine: (_current, _t, wave) => 25 * wave,
      digits: 2,
      ...percent,
      isSigned: true,
    },
  ]
}

const totalMetric = ({ total_pnl_rate }: PortfolioHolding, tab: string): Metric => ({
  key: 'nav_trend',
  tab,
  label: '累计收益率',
  current: total_pnl_rate,
  imagine: (current, t, wave) => current * t + 0.02 * wave,
  digits: 2,
  ...percent,
  isSigned: true,
})

export function drawCurve(
  { current, imagine, ...metric }: Metric,
  range: Range,
  { holding_days = 0, last_yield_date }: Pick<PortfolioHolding, 'holding_days' | 'last_yield_date'>,
): MetricCurve | undefined {
  if (current === undefined) return undefined
  const [span, count] = extentOf(range, holding_days)
  const end = last_yield_date ? new Date(`${last_yield_date}T00:00`).getTime() : Date.now()

  const values = Array.from({ length: count }, (_, index) => {
    if (index === count - 1) return current
    const wave = Math.sin(0.45 * index) * 0.04 + Math.cos(0.8 * index) * 0.02
    return Number(imagine(current, index / (count - 1), wave).toFixed(metric.digits))
  })
  const [lowest, highest] = limitsOf(values)

  const points = placeAmounts(values, DRAWING, [lowest, highest]).map((place, index) => {
    const value = values[index]!
    const daysBefore = Math.round((1 - index / (count - 1)) * span)
    const date = deviceDate(new Date(end - daysBefore * DAY_MS)).replaceAll('-', '/')
    const x = round(place.x, 1)
    return {
      date,
      displayDate: date.slice(5),
      value,
      displayValue: writeValue(value, metric, metric.unit),
      x,
      y: round(place.y, 1),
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
  }
}

/** Days and points. */
function extentOf(range: Range, daysHeld: number): [span: number, count: number] {
  if (range === '1M') return [30, 28]
  if (range === '3M') return [90, 30]
  if (range === '1Y') return [365, 36]
  const span = Math.max(30, daysHeld)
  return [span, Math.min(36, span)]
}

/** With some air above and below. */
function limitsOf(values: number[]): [lowest: number, highest: number] {
  const lowest = Math.min(...values)
  const highest = Math.max(...values)
  const [from, to] = lowest === highest ? [lowest - 0.01, highest + 0.01] : [lowest, highest]
  const air = 0.12 * (to - from)
  return [from - air, to + air]
}

const writeValue = (value: number, { digits, isSigned }: Pick<Metric, 'digits' | 'isSigned'>, unit: string) =>
  `${isSigned && value >= 0 ? '+' : ''}${value.toFixed(digits)}${unit}`

const round = (value: number, digits: number) => Number(value.toFixed(digits))
