import { roundDivide } from '@/ledger/cents'
import type { CockpitDetails } from '@/protocol/console/cockpit'
import { shownAmount } from '../../accounting/amounts'
import { balanceOf, countOf, type Flow } from './flows'

/** What the report begins with, and operators see in clear for a while only. */
export function figuresOf(
  { period, thisMonth, large }: Record<'period' | 'thisMonth' | 'large', Flow>,
  today: string,
  currency: string,
) {
  const { income, expense, expenses } = period
  const shown = (minor: bigint) => shownAmount(minor, currency)
  const average = (amount: bigint, count: number) => shown(roundDivide(amount, 1n, BigInt(count || 1)))
  return {
    net_pool: shown(balanceOf(period)),
    // Cut off, not rounded: what is not covered must not look as if it were.
    coverage_ratio: expense ? Number((income * 100n) / expense) / 100 : 1,
    total_turnover: shown(income + expense),
    total_income: shown(income),
    total_expense: shown(expense),
    atv: average(expense, expenses),
    daily_expense_avg: average(thisMonth.expense, Number(today.slice(8))),
    high_value_tx_count: countOf(large),
  }
}

export function coverageStatus(ratio: number): CockpitDetails['liquidity_health']['coverage_status'] {
  if (ratio >= 1.5) return 'HEALTHY'
  return ratio >= 1 ? 'ADEQUATE' : 'DEFICIT'
}

/** How much of what came in has stayed, in percent. Where nothing came in, all that was spent is missing. */
export function savingsRateOf(flow: Flow): number {
  if (!flow.income) return flow.expense ? -100 : 0
  return Number(roundDivide(balanceOf(flow), 1_000n, flow.income)) / 10
}
