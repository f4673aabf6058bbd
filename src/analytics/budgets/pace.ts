import type { BurnRate } from '@/ledger/budgets/burn-rate'

export const PACE_LABELS: Record<BurnRate['status'], string> = {
  HEALTHY: '稳健消费节奏',
  WARNING: '节奏偏快预警',
  DANGER: '严重超支警报',
  OVERSPENT: '预算已透支',
  COLD_START: '月初平滑观察期',
  LAST_DAY: '月末收官盘点',
  DISABLED: '预算管家运行中',
}

export interface Outlook {
  text: string
  amount?: number
}

/** Where a period that still runs leads, as far as that is more than what stands above it already. */
export function outlookOf(pace: BurnRate, end: string): Outlook | undefined {
  const { status, remaining_days, projected_spend, projected_gap } = pace
  if (status === 'COLD_START') return { text: '模型建立中' }
  if (remaining_days <= 0) return undefined
  if (status === 'OVERSPENT') return { text: `预计${end}总支出`, amount: projected_spend }
  return { text: projected_gap < 0 ? '预计超支' : '预计结余', amount: Math.abs(projected_gap) }
}
