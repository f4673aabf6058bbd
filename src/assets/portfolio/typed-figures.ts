import { roundDivide } from '@/ledger/cents'
import {
  divide,
  multiply,
  parseFigure,
  readFigure,
  toCents,
  toMillionths,
  writeFigure,
} from '@/ledger/figures'
import { ungrouped } from '@/ledger/money-text'

/** What a person typed as a plain decimal; anything else is nothing. */
export function readTyped(text: string): string | undefined {
  const plain = ungrouped(text).trim()
  return /^-?\d{1,10}(\.\d*)?$/.test(plain) ? plain : undefined
}

export const isAboveZero = (text: string) => Number(readTyped(text)) > 0

/** What is sent: a field that was left empty is absent. */
export const sendTyped = (text: string) => readTyped(text) ?? ''

/** A figure as a person would type it; nothing for one that is absent. */
export const typeFigure = (value: number | undefined) =>
  value === undefined ? '' : writeFigure(parseFigure(value))

/** What 10,000 yuan earn in a day at a yearly yield in percent, to a hundredth of a cent. */
export function dailyYieldOf(apy: string): string {
  const yearly = readFigure(readTyped(apy))
  return yearly ? writeFigure(roundDivide(yearly, 100n, 365n * 10_000n) * 10_000n) : ''
}

export interface TypedPosition {
  holding_units: string
  cost_price: string
  total_cost: string
}

/** Keeps the two other figures in step with the one that is being typed, as far as that can be told. */
export function followTyping(position: TypedPosition, typed: keyof TypedPosition) {
  const [units = 0n, price, total] = [position.holding_units, position.cost_price, position.total_cost].map(
    (text) => readFigure(readTyped(text)),
  )
  if (units <= 0n) return
  if (typed !== 'cost_price' && total) {
    position.cost_price = writeFigure(toMillionths(divide(total, units)))
  } else if (typed !== 'total_cost' && price) {
    position.total_cost = writeFigure(toCents(multiply(units, price)))
  }
}
