/*
 * Turns sums of flows by day or hour into what the cockpit's charts draw. Each function groups the
 * sums by its own key and then shapes every group, with amounts shown in the given currency.
 * Months and hours without records are filled with NO_FLOW, so those series have a fixed length,
 * while days without records are left out.
 */
import { twoDigits } from '@/ledger/calendar'
import { monthAfter, monthOf } from '@/ledger/dates'
import type { CockpitDetails } from '@/protocol/console/cockpit'
import { shownAmount } from '../../accounting/amounts'
import { savingsRateOf } from './figures'
import { addUpEach, balanceOf, countOf, NO_FLOW, type FlowSum } from './flows'

const MONTHS_TOLD = 6
const LATE_HOURS = [2, 3, 4, 5]

/** The last months, with this one. */
export function chartMonths(
  sums: FlowSum<'day'>[],
  today: string,
  currency: string,
): CockpitDetails['monthly_trend'] {
  const flows = addUpEach(sums, ({ day }) => monthOf(day))
  return Array.from({ length: MONTHS_TOLD }, (_, index) => {
    // The offset runs from -5 to 0: in 2026-05 the months go from 2025-12 to 2026-05.
    const month = monthAfter(monthOf(today), index + 1 - MONTHS_TOLD)
    const flow = flows.get(month) ?? NO_FLOW
    return {
      month,
      income: shownAmount(flow.income, currency),
      expense: shownAmount(flow.expense, currency),
      balance: shownAmount(balanceOf(flow), currency),
      savings_rate: savingsRateOf(flow),
    }
  })
}

/** Every day until today that has records. */
export function chartDays(
  sums: FlowSum<'day'>[],
  today: string,
  currency: string,
): CockpitDetails['heatmap_365'] {
  // Records can be dated ahead; these days are dropped. ISO dates compare as text in the order of
  // time.
  const begun = sums.filter(({ day }) => day <= today)
  const flows = [...addUpEach(begun, ({ day }) => day)]
  return Object.fromEntries(
    flows.map(([day, flow]) => [day, { c: countOf(flow), n: shownAmount(balanceOf(flow), currency) }]),
  )
}

/** As in the charts of a day, what has no time stands at its beginning. */
export function chartHours(sums: FlowSum<'hour'>[], currency: string): CockpitDetails['hourly_distribution'] {
  const flows = addUpEach(sums, ({ hour }) => hour ?? '00')
  return Array.from({ length: 24 }, (_, hour) => {
    // Keys have two digits, so hour 7 is looked up as '07'. The amount below is turnover: 5 in and
    // 3 out give 8.
    const flow = flows.get(twoDigits(hour)) ?? NO_FLOW
    return {
      hour,
      hour_str: `${twoDigits(hour)}:00`,
      count: countOf(flow),
      amount: shownAmount(flow.income + flow.expense, currency),
      is_late_night: LATE_HOURS.includes(hour),
    }
  })
}
