import type { BurnRate } from '@/ledger/budgets/burn-rate'

interface PaceLook {
  label: string
  tone: string
  /** How long a heartbeat of the dot takes, in seconds; without one it is steady. */
  beat?: number
}

export const PACE_LOOKS: Record<BurnRate['status'], PaceLook> = {
  HEALTHY: { label: '稳健消费节奏', tone: 'bg-emerald-soft/40 text-emerald', beat: 2.2 },
  WARNING: { label: '节奏偏快预警', tone: 'bg-amber-soft/40 text-amber', beat: 1.8 },
  DANGER: { label: '严重超支警报', tone: 'bg-rose-soft/40 text-rose', beat: 1.4 },
  OVERSPENT: { label: '预算已透支', tone: 'bg-rose-soft/40 text-rose', beat: 1.4 },
  COLD_START: { label: '月初平滑观察期', tone: 'bg-purple-soft/40 text-purple' },
  LAST_DAY: { label: '月末收官盘点', tone: 'bg-sky-soft/40 text-sky' },
  DISABLED: { label: '预算管家运行中', tone: 'bg-slate-soft/40 text-slate' },
}

export interface Allowance {
  label: string
  amount: number
  note: string
}

/** What can still be spent, or what is missing. Of a period that is over there is neither day nor allowance left. */
export function allowanceOf(pace: BurnRate, isCurrent: boolean): Allowance | undefined {
  const { status, deficit, daily_recommended: amount, remaining_days: days } = pace
  if (status === 'OVERSPENT') {
    return { label: '当前超支赤字额度', amount: deficit, note: '需追加备用金或紧缩' }
  }
  if (days > 0) return { label: '建议每日支出限额', amount, note: `剩余 ${days} 天均摊可用` }
  return isCurrent ? { label: '今日剩余可用安全结余', amount, note: '本月最后一日安全可用' } : undefined
}
