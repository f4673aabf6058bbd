import { Failure } from '@/base/failure'
import { roundDivide } from './cents'

// Units, prices, rates and yuan are whole numbers of hundred-millionths here, so that all sums are exact.

export const ONE = 10n ** 8n
const DIGITS = 8
const CENT = ONE / 100n
const MILLIONTH = ONE / 10n ** 6n

export type Figure = bigint

/** Nothing for what was not given: a field that was left empty comes as an empty text. */
export function readFigure(value: string | number | null | undefined): Figure | undefined {
  if (value === undefined || value === null || value === '') return undefined
  const text = plainText(value)
  if (!/^-?\d{1,10}(\.\d*)?$/.test(text)) throw new Failure('请填写有效的数字')
  return parseFigure(text)
}

/** For what was reckoned from figures: it may have more digits than anybody may enter. */
export function parseFigure(value: string | number): Figure {
  const [whole = '', fraction = ''] = plainText(value).split('.')
  return BigInt(whole + fraction.slice(0, DIGITS).padEnd(DIGITS, '0'))
}

const plainText = (value: string | number) =>
  typeof value === 'number' && Math.abs(value) < 1e-6 ? value.toFixed(DIGITS) : String(value).trim()

export function readPositive(value: string | number | null | undefined, otherwise: string) {
  const figure = readFigure(value)
  if (figure !== undefined && figure <= 0n) throw new Failure(otherwise)
  return figure
}

export function writeFigure(figure: Figure): string {
  const digits = String(figure < 0n ? -figure : figure).padStart(DIGITS + 1, '0')
  const fraction = digits.slice(-DIGITS).replace(/0+$/, '')
  return `${figure < 0n ? '-' : ''}${digits.slice(0, -DIGITS)}${fraction && `.${fraction}`}`
}

export const toNumber = (figure: Figure) => Number(writeFigure(figure))
/** The same for what may be unknown. */
export const numberOf = (figure?: Figure) => (figure === undefined ? undefined : toNumber(figure))

export const toCents = (figure: Figure) => roundDivide(figure, 1n, CENT) * CENT
export const toMillionths = (figure: Figure) => roundDivide(figure, 1n, MILLIONTH) * MILLIONTH

export const multiply = (a: Figure, b: Figure) => roundDivide(a, b, ONE)
export const divide = (a: Figure, b: Figure) => roundDivide(a, ONE, b)

/** How much a part is of the whole, in percent with two decimals. Of nothing it is 0. */
export const rateOf = (part: Figure, whole: Figure) =>
  whole > 0n ? toCents(roundDivide(part, 100n * ONE, whole)) : 0n
