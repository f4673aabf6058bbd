/*
 * Works out what holdings are worth, what they have gained and how a day has changed them, in the
 * form the client receives. A holding first goes through grow, which brings it up to the given
 * day, and from there come its market value, its result against the cost and its change of the
 * day. A summary adds up those same values over the holdings and splits the total by class.
 * Figures stay bigints through the sums and become numbers only in the reply.
 */
import { roundDivide } from '@/ledger/cents'
import { addDays, daysBetween } from '@/ledger/dates'
import { percentOf, sumExact } from '@/ledger/exact-amounts'
import type { AssetClass, PortfolioHolding, PortfolioSummary, QuotePreview } from '@/protocol/vault'
import {
  multiply,
  numberOf,
  ONE,
  parseFigure,
  rateOf,
  toCents,
  toNumber,
  type Figure,
} from '@/ledger/figures'
import { grow, marketValue, rateOn, unitValue, type Holding } from './holding'
import { knownDays } from './known-days'
import { changeOf, type Quote } from './quotes'

export interface NamedHolding extends Holding {
  id: string
}

/**
 * The Record type makes the compiler ask for a name when an asset class is added.
 */
const CLASS_NAMES: Record<AssetClass, string> = {
  GOLD: '贵金属',
  FUND: '公募基金',
  STOCK: '股票证券',
  CRYPTO: '数字资产',
  WEALTH: '银行理财',
}

/** Works out what everything is worth on a day. */
export function summarize(kept: NamedHolding[], today: string): PortfolioSummary {
  // The spread keeps the id beside the grown fields. describeHolding calls grow on these once
  // more, so growing twice to the same day must change nothing.
  const holdings = kept.map((holding) => ({ ...holding, ...grow(holding, today) }))
  const value = sumExact(holdings.map(marketValue))
  const cost = sumExact(holdings.map(({ total_cost }) => total_cost))
  const change = sumExact(holdings.map((holding) => dayChange(holding, today)))
  // The day's rate is measured against the value before the change: 5 on a total of 100 is 5 / 95
  // = 5.26 percent.
  return {
    total_valuation: toNumber(value),
    daily_pnl: toNumber(change),
    daily_pnl_rate: toNumber(rateOf(change, value - change)),
    total_pnl: toNumber(value - cost),
    total_pnl_rate: toNumber(rateOf(value - cost, cost)),
    holdings_count: holdings.length,
    holdings: holdings.map((holding) => describeHolding(holding, today)),
    distribution: distribute(holdings, value),
  }
}

export function describeHolding(kept: NamedHolding, today: string): PortfolioHolding {
  const holding = grow(kept, today)
  const { total_cost, first_purchase_date } = holding
  const value = marketValue(holding)
  const result = value - total_cost
  const change = dayChange(holding, today)
  const isWealth = holding.asset_class === 'WEALTH'
  // Without a purchase date there are no days, and then no annual rate either.
  const days = first_purchase_date ? daysHeld(first_purchase_date, today) : undefined
  // The annual rate is simple, without compounding: a result of 10 on a cost of 1,000 after 73
  // days gives 10 × 365 / (1,000 × 73) = 5 percent. The accumulated income also counts what
  // redemptions have already realised, while the total result covers just what is still held.
  return {
    id: kept.id,
    symbol: holding.symbol,
    name: holding.name,
    asset_class: holding.asset_class,
    holding_units: toNumber(holding.units),
    cost_price: toNumber(holding.cost_price),
    total_cost: toNumber(total_cost),
    market_value: toNumber(value),
    total_pnl: toNumber(result),
    total_pnl_rate: toNumber(rateOf(result, total_cost)),
    daily_pnl: toNumber(change),
    daily_pnl_rate: toNumber(isWealth ? rateOf(change, value - change) : rateOn(holding, today)),
    current_nav: toNumber(unitValue(holding)),
    nav_date_label: labelOf(holding, today),
    is_offline: !holding.quote,
    issuer: holding.issuer,
    risk_level: holding.risk_level,
    invest_type: holding.invest_type,
    redeem_type: holding.redeem_type,
    first_purchase_date,
    holding_days: days,
    seven_day_apy: numberOf(holding.seven_day_apy),
    daily_yield_10k: numberOf(holding.daily_yield_10k),
    ...(isWealth && {
      yesterday_income: incomeOf(holding, addDays(today, -1)),
      last_yield_date: holding.yields[0]?.date,
      accumulated_income: toNumber(result + holding.realised),
      holding_annual_rate: days && toNumber(rateOf(result * 365n, total_cost * BigInt(days))),
    }),
    extra_data: { trade_records: holding.trades, yield_records: holding.yields },
    known_days: knownDays(holding, today),
  }
}

/**
 * The change is missing when no earlier day is known, and without a quote the reply is only that
 * there was no success.
 */
export const describeQuote = (quote?: Quote): QuotePreview => ({
  success: quote !== undefined,
  ...(quote && {
    nav_value: toNumber(quote.value),
    change_rate: numberOf(changeOf(quote)),
    quote_date: quote.day,
  }),
})

/** The day of its value, and where that comes from. */
function labelOf({ asset_class, nav_date, quote }: Holding, today: string): string {
  // A quote goes before the owner's entry. Any quote not from today is labelled as from the last
  // trading day.
  if (quote) return `${quote.day} (${quote.day === today ? '实时对账' : '上一交易日'})`
  return `${asset_class === 'WEALTH' ? today : nav_date} 录入净值`
}

/** What a day has brought until now: the last midnight's yield, or the change that was quoted or entered on that day. */
function dayChange(holding: Holding, today: string): Figure {
  if (holding.asset_class === 'WEALTH') {
    // Yields are plain numbers, so the amount is rounded to whole cents before it becomes a
    // bigint: 0.29 × 100 gives 28.999999999999996, which BigInt would refuse. No yield for
    // yesterday counts as 0.
    return BigInt(Math.round((incomeOf(holding, addDays(today, -1)) ?? 0) * 100)) * (ONE / 100n)
  }
  const { quote } = holding
  const units = heldSinceYesterday(holding, today)
  const value = marketValue({ ...holding, units })
  // With today's quote and the one before, the change is the difference of two values: 100 units
  // going from 2 to 2.1 bring 10.
  if (quote?.day === today && quote.before !== undefined) {
    return value - toCents(multiply(units, quote.before))
  }
  // The value already includes the change, so it is divided by 100 plus the rate: 15,096 at -0.52
  // percent gives 15,096 × -0.52 / 99.48 = -78.91.
  const rate = rateOn(holding, today)
  return toCents(roundDivide(value, rate, 100n * ONE + rate))
}

/** What was bought today has gained nothing since yesterday. */
function heldSinceYesterday({ units, trades, first_purchase_date }: Holding, today: string): Figure {
  // Without its date the first purchase bears that of its entry, and may be older.
  const dated = first_purchase_date ? trades : trades.slice(1)
  // Redemptions are left out because units has already been reduced by them.
  const bought = dated.filter(({ date, type }) => date === today && type !== '赎回')
  const older = units - sumExact(bought.map((trade) => parseFigure(trade.units)))
  // Buying 5 on top of 2 and redeeming 4 on the same day leaves 3 - 5 = -2, which counts as none.
  return older > 0n ? older : 0n
}

/**
 * Undefined when the day has no yield, which keeps it apart from a yield of 0.
 */
const incomeOf = ({ yields }: Holding, day: string) => yields.find(({ date }) => date === day)?.amount

function distribute(holdings: Holding[], total: Figure): PortfolioSummary['distribution'] {
  const values = new Map<AssetClass, Figure>()
  for (const holding of holdings) {
    const { asset_class } = holding
    values.set(asset_class, (values.get(asset_class) ?? 0n) + marketValue(holding))
  }
  // Classes worth nothing are left out. The comparison returns 1 or -1 because sort needs a
  // number, and the difference of two bigints is none.
  return [...values]
    .filter(([, value]) => value > 0n)
    .sort(([, a], [, b]) => (a < b ? 1 : -1))
    .map(([asset_class, value]) => ({
      asset_class,
      name: CLASS_NAMES[asset_class],
      ratio_percent: percentOf(value, total),
    }))
}

/**
 * A purchase made today counts as one day, so the annual rate does not divide by zero.
 */
const daysHeld = (since: string, today: string) => Math.max(1, daysBetween(since, today))
