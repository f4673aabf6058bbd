import { validateDate } from '@/ledger/calendar'
import { roundDivide } from '@/ledger/cents'
import { addDays } from '@/ledger/dates'
import { Failure } from '@/base/failure'
import { toMinorUnits } from '@/ledger/money'
import type { AssetClass, HoldingFields, HoldingTradeRecord, HoldingYieldRecord } from '@/protocol/vault'
import {
  divide,
  multiply,
  ONE,
  readFigure,
  readPositive,
  toCents,
  toMillionths,
  toNumber,
  type Figure,
} from '@/ledger/figures'
import { changeOf, type Quote } from './quotes'

/** What is kept of a holding. Its value and its results follow from that. */
export interface Holding extends Position {
  symbol: string
  name: string
  asset_class: AssetClass
  issuer?: string
  risk_level?: string
  invest_type?: string
  redeem_type?: string
  first_purchase_date?: string
  seven_day_apy?: Figure
  daily_yield_10k?: Figure
  /** What its owner entered last. Without it and without a quote a unit is worth its cost price. */
  current_nav?: Figure
  /** The change of `nav_date`, in percent. */
  daily_pnl_rate: Figure
  nav_date: string
  /** When on that day it was entered, in milliseconds. */
  nav_time?: number
  /** What the market says, where that is newer. It is looked up with each reading. */
  quote?: Quote
  /** What the market said before, too, the newest first. */
  quotes?: Quote[]
  /** `WEALTH` has grown until the midnight with which this day began. */
  grown_until: string
  /** What redemptions brought beyond their cost. */
  realised: Figure
  /** Oldest first. */
  trades: HoldingTradeRecord[]
  /** Newest first. */
  yields: HoldingYieldRecord[]
}

/** These three always agree. */
interface Position {
  units: Figure
  cost_price: Figure
  total_cost: Figure
}

const NOT_POSITIVE = '持仓份额与成本单价必须大于 0'
const MOST_YUAN = 10n ** 12n * ONE
/** Of yields and of quotes. */
export const DAYS_KEPT = 366

export const unitValue = ({ asset_class, quote, current_nav, cost_price }: Holding): Figure =>
  asset_class === 'WEALTH' ? ONE : (quote?.value ?? current_nav ?? cost_price)

export const marketValue = (holding: Holding): Figure => toCents(multiply(holding.units, unitValue(holding)))

export function newHolding(fields: HoldingFields, today: string): Holding {
  const { symbol, name, asset_class } = fields
  if (!symbol?.trim() || !name?.trim() || !asset_class) {
    throw new Failure('请完整填写标的代码、名称与资产类别')
  }
  const position = positionAfter(undefined, asset_class, fields)
  const bought: Holding = {
    symbol: symbol.trim(),
    name: name.trim(),
    asset_class,
    ...position,
    daily_pnl_rate: 0n,
    nav_date: today,
    grown_until: today,
    realised: 0n,
    trades: [tradeOf('首次申购', today, position.units, position.total_cost, position.cost_price)],
    yields: [],
  }
  return changeHolding(bought, fields, today)
}

/** Changes what the fields name; what came empty was emptied. What comes back as it was shown is no news. */
export function changeHolding(former: Holding, fields: HoldingFields, today: string): Holding {
  const grown = grow(former, today)
  const position = positionAfter(grown, grown.asset_class, fields)
  const holding: Holding = {
    ...grown,
    ...position,
    ...givenTexts(fields),
    ...('seven_day_apy' in fields && { seven_day_apy: readFigure(fields.seven_day_apy) }),
    ...('daily_yield_10k' in fields && { daily_yield_10k: readYield(fields.daily_yield_10k) }),
  }
  const isCorrected = position.units !== grown.units || position.total_cost !== grown.total_cost
  return assertInRange({
    ...holding,
    ...(holding.asset_class !== 'WEALTH' && valueAfter(holding, fields, today)),
    trades: correctFirstPurchase(holding, isCorrected),
  })
}

/** Goes by a quote, unless its owner has entered a value since then. */
export function followQuotes<Kept extends Holding>(holding: Kept, quotes: Quote[]): Kept {
  const { asset_class, current_nav, nav_date, nav_time = 0 } = holding
  const [quote] = quotes
  const isNewer =
    quote &&
    (current_nav === undefined ||
      quote.day > nav_date ||
      (quote.day === nav_date && quote.told_at > nav_time))
  return { ...holding, quotes, quote: isNewer && asset_class !== 'WEALTH' ? quote : undefined }
}

export function topUp(former: Holding, sent: string | number, today: string): Holding {
  const holding = grow(former, today)
  const amount = (BigInt(toMinorUnits(sent)) * ONE) / 100n
  const units = roundUnits(holding.asset_class, divide(amount, unitValue(holding)))
  if (units <= 0n) throw new Failure('金额太小，不足以买入份额')
  const position = { units: holding.units + units, total_cost: holding.total_cost + amount }
  return assertInRange({
    ...holding,
    ...position,
    cost_price: priceOf(position, holding.cost_price),
    trades: [...holding.trades, tradeOf('追加申购', today, units, amount, unitValue(holding))],
  })
}

/** Takes its part of the cost with it. */
export function redeem(former: Holding, sent: string | number, today: string): Holding {
  const holding = grow(former, today)
  const asked = readPositive(sent, '请输入合法的赎回份额')
  if (!asked) throw new Failure('请输入合法的赎回份额')
  // A device knows the units as a number, which may have lost the last digits of many.
  const isAll = toNumber(asked) === toNumber(holding.units)
  const units = isAll ? holding.units : roundUnits(holding.asset_class, asked)
  if (units > holding.units) throw new Failure('赎回份额不能超过持有份额')
  if (units <= 0n) throw new Failure('请输入合法的赎回份额')

  const amount = toCents(multiply(units, unitValue(holding)))
  const cost = toCents(roundDivide(holding.total_cost, units, holding.units))
  const position = { units: holding.units - units, total_cost: holding.total_cost - cost }
  return {
    ...holding,
    ...position,
    cost_price: priceOf(position, holding.cost_price),
    realised: holding.realised + amount - cost,
    trades: [...holding.trades, tradeOf('赎回', today, units, amount, unitValue(holding))],
  }
}

/** Each midnight adds to a wealth product what 10,000 of its units earn in a day. */
export function grow(holding: Holding, today: string): Holding {
  const { asset_class, daily_yield_10k, seven_day_apy, grown_until } = holding
  if (asset_class !== 'WEALTH' || grown_until >= today) return holding
  let { units } = holding
  const yields: HoldingYieldRecord[] = []
  if (daily_yield_10k !== undefined && units > 0n) {
    for (let day = grown_until; day < today; day = addDays(day, 1)) {
      const income = toCents(roundDivide(units, daily_yield_10k, 10_000n * ONE))
      units += income
      yields.push({
        date: day,
        type: '每日利息结算',
        amount: toNumber(income),
        apy: seven_day_apy === undefined ? undefined : toNumber(seven_day_apy),
        per_10k: toNumber(daily_yield_10k),
      })
    }
  }
  return {
    ...holding,
    units,
    cost_price: priceOf({ units, total_cost: holding.total_cost }, holding.cost_price),
    grown_until: today,
    yields: [...yields.reverse(), ...holding.yields].slice(0, DAYS_KEPT),
  }
}

function positionAfter(
  former: Position | undefined,
  kind: AssetClass,
  { holding_units, ...fields }: HoldingFields,
): Position {
  const sentUnits = readPositive(holding_units, NOT_POSITIVE)
  const units = sentUnits === undefined ? former?.units : roundUnits(kind, sentUnits)
  const price = readPositive(fields.cost_price, NOT_POSITIVE) ?? former?.cost_price
  const total = readPositive(fields.total_cost, '持仓成本必须大于 0')
  // Of what was redeemed altogether there are none, and then nothing can be said about its cost.
  const saysSomething = sentUnits !== undefined || total !== undefined
  if (units === undefined || (units <= 0n && saysSomething)) throw new Failure(NOT_POSITIVE)
  if (total !== undefined) {
    const position = { units, total_cost: toCents(total) }
    return { ...position, cost_price: priceOf(position, price) }
  }
  if (price === undefined) throw new Failure(NOT_POSITIVE)
  if (former && units === former.units && price === former.cost_price) return former
  return { units, cost_price: price, total_cost: toCents(multiply(units, price)) }
}

/** The former price as long as it agrees to the cent. */
function priceOf({ units, total_cost }: Omit<Position, 'cost_price'>, former?: Figure): Figure {
  if (former !== undefined && toCents(multiply(units, former)) === total_cost) return former
  return units > 0n ? toMillionths(divide(total_cost, units)) : (former ?? 0n)
}

/** A day's change counts on that day only. */
function valueAfter(holding: Holding, fields: HoldingFields, today: string): Partial<Holding> {
  const value = readPositive(fields.current_nav, '最新净值必须大于 0')
  const rate = readFigure(fields.daily_pnl_rate)
  if (rate !== undefined && rate <= -100n * ONE) throw new Failure('日涨跌幅必须大于 -100%')
  const isNewValue = value !== undefined && value !== unitValue(holding)
  const isNewRate = rate !== undefined && rate !== rateOn(holding, today)
  if (!isNewValue && !isNewRate) return {}
  return {
    current_nav: value ?? holding.quote?.value ?? holding.current_nav,
    daily_pnl_rate: rate ?? 0n,
    nav_date: today,
    nav_time: Date.now(),
  }
}

export function rateOn({ quote, nav_date, daily_pnl_rate }: Holding, today: string): Figure {
  if (quote) return (quote.day === today && changeOf(quote)) || 0n
  return nav_date === today ? daily_pnl_rate : 0n
}

/** A corrected position tells what the first purchase was, as long as no other trade came after it. */
function correctFirstPurchase(holding: Holding, isCorrected: boolean): HoldingTradeRecord[] {
  const { trades, first_purchase_date, units, total_cost, cost_price } = holding
  const [first, ...later] = trades
  const date = first_purchase_date ?? first!.date
  return isCorrected && !later.length
    ? [tradeOf('首次申购', date, units, total_cost, cost_price)]
    : [{ ...first!, date }, ...later]
}

const tradeOf = (
  type: HoldingTradeRecord['type'],
  date: string,
  units: Figure,
  amount: Figure,
  cost: Figure,
): HoldingTradeRecord => ({
  date,
  type,
  units: toNumber(units),
  amount: toNumber(amount),
  cost: toNumber(cost),
})

/** A bank shows its wealth products in yuan and cents. */
const roundUnits = (kind: AssetClass, units: Figure) => (kind === 'WEALTH' ? toCents(units) : units)

function readYield(value: HoldingFields['daily_yield_10k']): Figure | undefined {
  const earned = readFigure(value)
  if (earned !== undefined && (earned < -100n * ONE || earned > 100n * ONE)) {
    throw new Failure('万份收益应在 -100 到 100 元之间')
  }
  return earned
}

const OPTIONAL_TEXTS = ['issuer', 'risk_level', 'invest_type', 'redeem_type'] as const

function givenTexts(fields: HoldingFields): Partial<Holding> {
  const names = (['symbol', 'name'] as const).filter((name) => fields[name]?.trim())
  const given = [...names, ...OPTIONAL_TEXTS.filter((name) => name in fields)]
  const date = fields.first_purchase_date
  return {
    ...Object.fromEntries(given.map((name) => [name, fields[name]?.trim() || undefined])),
    ...(date && { first_purchase_date: validateDate(date) }),
  }
}

function assertInRange(holding: Holding): Holding {
  if (marketValue(holding) > MOST_YUAN || holding.total_cost > MOST_YUAN) {
    throw new Failure('金额超出可以核算的范围')
  }
  return holding
}
