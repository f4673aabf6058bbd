import { currencyExponent } from '@/ledger/money'
import type { SpendingInsights } from '@/protocol/insights'

/** A day of the month among all its days. */
export interface MonthDay {
  day: number
  days: number
}

export interface Pace {
  daily: number
  projected: number
  /** What a month usually costs. */
  usual?: number
}

export const monthProgress = ({ day, days }: MonthDay) => Math.round((day / days) * 100)

/** What a day costs and what the month will. Where the server gives no rate, its notes may tell what was spent so far. */
export function readPace(insights: SpendingInsights, { day, days }: MonthDay, currency: string): Pace {
  const { spending_velocity_daily: daily = 0, projected_month_total: projected = 0, items } = insights
  const unit = 10 ** currencyExponent(currency)
  const spent = daily ? 0 : (items.map(spentMinor).find(Boolean) ?? 0)
  if (spent <= 0) return { daily, projected, usual: insights.usual_month_total }
  const rate = Math.round(spent / Math.max(1, day))
  return { daily: rate / unit, projected: (rate * days) / unit }
}

function spentMinor({ metrics = {} }: SpendingInsights['items'][number]) {
  if (metrics.metric === 'expense_total') return metrics.current_minor
  return metrics.metric === 'cash_flow' ? metrics.current_expense_minor : undefined
}

interface PaceLook {
  badge: string
  tip: string
  tone: string
  /** More is gone than the days explain. */
  isAhead?: boolean
}

const CALM: PaceLook = { badge: '🟢 基线平稳', tip: '当前账目节律平稳，保持健康', tone: 'text-gain' }
const STEADY: PaceLook = {
  badge: '🟢 节奏稳健',
  tip: '消费节律与自然日进度协调，财务状况健康',
  tone: 'text-gain',
}
const FAST: PaceLook = {
  badge: '🟡 支出偏快',
  tip: '近期消费速率略高，建议适当控制非必要开支',
  tone: 'text-warning',
  isAhead: true,
}
const TOO_FAST: PaceLook = {
  badge: '🔴 需控预算',
  tip: '消费节律超出预算预警线，请留意大额非刚需支出',
  tone: 'text-danger',
  isAhead: true,
}

/** What is gone of the month's money, in percent. */
export const shareSpent = ({ daily, projected }: Pace, { day, days }: MonthDay) =>
  daily > 0 ? Math.round(((daily * day) / (projected || daily * days)) * 100) : 0

/**
 * Compares the month with a usual one. Without former months, the share of its money that is gone is compared with the
 * share of its days: the rent of the first would count as haste.
 */
export function paceBadge(pace: Pace, today: MonthDay) {
  if (pace.daily <= 0) return CALM
  const ahead = pace.usual
    ? Math.round((pace.projected / pace.usual - 1) * 100)
    : shareSpent(pace, today) - monthProgress(today)
  if (ahead <= 5) return STEADY
  return ahead <= 15 ? FAST : TOO_FAST
}
