import { compareTexts } from '@/base/compare-texts'
import { multiply, numberOf, parseFigure, rateOf, toNumber, type Figure } from '@/ledger/figures'
import type { HoldingDay } from '@/protocol/vault'
import type { Holding } from './holding'
import { changeOf } from './quotes'

/** The days of which something is known, oldest first. Nobody has written down what lies between them. */
export function knownDays(holding: Holding, today: string): HoldingDay[] {
  const days = holding.asset_class === 'WEALTH' ? yieldDays(holding, today) : priceDays(holding)
  return days.sort((a, b) => compareTexts(a.date, b.date))
}

/** Today, and each day that brought a yield, as it was before that. */
function yieldDays(holding: Holding, today: string): HoldingDay[] {
  let { units } = holding
  const present = {
    date: today,
    seven_day_apy: numberOf(holding.seven_day_apy),
    daily_yield_10k: numberOf(holding.daily_yield_10k),
    total_pnl_rate: returnOn(holding, today, units),
  }
  const former = holding.yields.map(({ date, amount, apy, per_10k }) => {
    units -= parseFigure(amount)
    return {
      date,
      seven_day_apy: apy,
      daily_yield_10k: per_10k,
      total_pnl_rate: returnOn(holding, date, units),
    }
  })
  return [present, ...former]
}

/** Each day on which a unit was traded or quoted, and the one whose value the owner entered last. */
function priceDays(holding: Holding): HoldingDay[] {
  const { trades, quotes = [], quote, current_nav, nav_date, daily_pnl_rate, units } = holding
  const days = new Map<string, HoldingDay>()
  const tell = (date: string, price: Figure, change?: Figure) =>
    days.set(date, {
      date,
      current_nav: toNumber(price),
      daily_pnl_rate: numberOf(change),
      total_pnl_rate: returnOn(holding, date, multiply(units, price)),
    })
  for (const { date, cost } of trades) tell(date, parseFigure(cost))
  for (const known of quotes) tell(known.day, known.value, changeOf(known))
  if (!quote && current_nav !== undefined) tell(nav_date, current_nav, daily_pnl_rate)
  return [...days.values()]
}

/** Before the last trade the position was another one. */
const returnOn = ({ trades, total_cost }: Holding, date: string, worth: Figure) =>
  date >= trades.at(-1)!.date ? toNumber(rateOf(worth - total_cost, total_cost)) : undefined
