import { currencyExponent } from '../money'
import { roundTo, type BudgetAmounts } from './amounts'
import type { Forecast } from './forecast'
import type { BudgetPeriod } from './period'

type BurnStatus = 'DISABLED' | 'OVERSPENT' | 'COLD_START' | 'LAST_DAY' | 'HEALTHY' | 'WARNING' | 'DANGER'

/** How fast a budget is being spent, and where that leads. */
export interface BurnRate {
  status: BurnStatus
  /** 1 when the period will end with the budget spent to the cent. */
  burn_index: number
  is_overspent: boolean
  deficit: number
  daily_recommended: number
  projected_spend: number
  projected_gap: number
  current_day: number
  total_days: number
  remaining_days: number
  day_ratio: number
  spend_ratio: number
  advice: string
}

const FIRST_DAYS = 3

/** Nothing when the forecast is too large to be shown. */
export function burnRate(
  overall: BudgetAmounts,
  forecast: Forecast,
  period: BudgetPeriod,
  currency: string,
): BurnRate | undefined {
  const { is_overspent } = overall
  const { totalDays, elapsedDays } = period
  // In smallest units halves are rounded as such, and what will be spent and what is left add up to the budget.
  const unit = 10 ** currencyExponent(currency)
  const total = Math.round(overall.total_budget * unit)
  const spent = Math.round(overall.spent * unit)

  const shareOf = (amount: number) => (total > 0 ? amount / total : 0)

  const status = statusOf(overall, forecast, period, shareOf(Number(forecast.total)))
  const projected = ['DISABLED', 'COLD_START'].includes(status) ? total : Number(forecast.total)
  if (projected > Number.MAX_SAFE_INTEGER) return undefined

  const remainingDays = totalDays - elapsedDays
  return {
    status,
    burn_index: roundTo(shareOf(projected), 2),
    is_overspent,
    deficit: is_overspent ? (spent - total) / unit : 0,
    daily_recommended: Math.round(Math.max(0, total - spent) / Math.max(1, remainingDays)) / unit,
    projected_spend: projected / unit,
    projected_gap: (total - (is_overspent ? spent : projected)) / unit,
    current_day: elapsedDays,
    total_days: totalDays,
    remaining_days: remainingDays,
    day_ratio: roundTo(elapsedDays / totalDays, 4),
    spend_ratio: roundTo(shareOf(spent), 4),
    advice: adviceFor(status),
  }
}

function statusOf(
  overall: BudgetAmounts,
  { usual }: Forecast,
  { isCurrent, elapsedDays, totalDays }: BudgetPeriod,
  burnIndex: number,
): BurnStatus {
  if (overall.total_budget <= 0) return 'DISABLED'
  if (overall.is_overspent) return 'OVERSPENT'
  // The first days alone would make any purchase look like ruin.
  if (isCurrent && elapsedDays <= FIRST_DAYS && usual === undefined) return 'COLD_START'
  if (isCurrent && elapsedDays >= totalDays) return 'LAST_DAY'
  if (burnIndex <= 1) return 'HEALTHY'
  return burnIndex <= 1.2 ? 'WARNING' : 'DANGER'
}

function adviceFor(status: BurnStatus): string {
  if (status === 'DISABLED') return '尚未设置预算额度。'
  if (status === 'OVERSPENT') return '预算已超支，可控制非必要支出或联网追加预算。'
  return '按本机账目估算消费节奏，预测仅供安排后续支出参考。'
}
