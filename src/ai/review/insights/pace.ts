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
}

export const monthProgress = ({ day, days }: MonthDay) => Math.round((day / days) * 100)

/** What a day costs and what the month will. Where the server gives no rate, its notes may tell what was spent so far. */
export function readPace(insights: SpendingInsights, { day, days }: MonthDay, currency: string): Pace {
  const { spending_velocity_daily: daily = 0, projected_month_total: projected = 0, items } = insights
  const unit = 10 ** currencyExponent(currency)
  const spent = daily ? 0 : (items.map(spentMinor).find(Boolean) ?? 0)
  if (spent <= 0) return { daily, projected }
  const rate = Math.round(spent / Math.max(1, day))
  return { daily: rate / unit, projected: (rate * days) / unit }
}

function spentMinor({ metrics = {} }: SpendingInsights['items'][number]) {
  if (metrics.metric === 'expense_total') return metrics.current_minor
  return metrics.metric === 'cash_flow' ? metrics.current_expense_minor : undefined
}

const CALM = { badge: '🟢 基线平稳', tip: '当前账目节律平稳，保持健康', tone: 'text-gain' }
const STEADY = { badge: '🟢 节奏稳健', tip: '消费节律与自然日进度协调，财务状况健康', tone: 'text-gain' }
const FAST = { badge: '🟡 支出偏快', tip: '近期消费速率略高，建议适当控制非必要开支', tone: 'text-warning' }
const TOO_FAST = {
  badge: '🔴 需控预算',
  tip: '消费节律超出预算预警线，请留意大额非刚需支出',
  tone: 'text-danger',
}

/** Compares the share of the month's money that is gone with the share of its days. */
export function paceBadge({ daily, projected }: Pace, today: MonthDay) {
  if (daily <= 0) return CALM
  const gone = Math.round(((daily * today.day) / (projected || daily * today.days)) * 100)
  const ahead = gone - monthProgress(today)
  if (ahead <= 5) return STEADY
  return ahead <= 15 ? FAST : TOO_FAST
}
