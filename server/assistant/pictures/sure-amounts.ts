import type { Area } from './read-pictures'
import { heightOf, isAtLevel, type Piece } from './pieces'

/** How sure the surer look has to be, in percent: by itself, and where the other one says the same. */
const ALONE = 88
const TOGETHER = 60

const FIGURES = /\d[\d.,;:]*/
const PLAIN_AMOUNT = /^[-+]?(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?$/

/** Where the amounts of a list stand, one under the other. */
export function columnOf(amounts: Piece[]): Area {
  const margin = Math.max(...amounts.map(heightOf))
  const left = Math.max(0, Math.min(...amounts.map((amount) => amount.left)) - margin)
  const top = Math.max(0, Math.min(...amounts.map((amount) => amount.top)) - margin)
  return {
    left,
    top,
    width: Math.max(...amounts.map(({ right }) => right)) + margin - left,
    height: Math.max(...amounts.map(({ bottom }) => bottom)) + margin - top,
  }
}

/** Amounts that the first look took for something else, or did not see. */
export const findMissed = (seen: Piece[], figures: Piece[]): Piece[] =>
  figures.filter(
    (amount) =>
      amount.confidence >= ALONE &&
      /^[-+]/.test(amount.text) &&
      PLAIN_AMOUNT.test(amount.text) &&
      !seen.some((piece) => isOver(amount, piece) && /\d[.,;:]\d|\p{Script=Han}{2}/u.test(piece.text)),
  )

export const isOver = (one: Piece, other: Piece) =>
  isAtLevel(one, other) && one.left < other.right && other.left < one.right

/** The amount as a second look at its figures proves it or puts it right. Nothing where it stays in doubt. */
export function proveAmount(amount: Piece, figures: Piece[]): string | undefined {
  const { text, confidence } = amount
  const again = figures.find((other) => isOver(other, amount))
  if (confidence >= Math.max(ALONE, again?.confidence ?? 0)) return text
  if (!again) return undefined
  if (again.confidence >= ALONE && PLAIN_AMOUNT.test(again.text)) {
    return /^[-+]/.test(again.text) ? again.text : text.replace(FIGURES, again.text)
  }
  const isSame = digitsIn(again.text) === digitsIn(text)
  return isSame && Math.max(confidence, again.confidence) >= TOGETHER ? text : undefined
}

const digitsIn = (text: string) => text.replace(/\D/g, '')
