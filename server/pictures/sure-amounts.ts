import type { Area } from './read-pictures'
import { heightOf, isAtLevel, type Piece } from './pieces'

/** How sure the surer look has to be, in percent: by itself, and where the other one says the same. */
const ALONE = 88
const TOGETHER = 60

const FIGURES = /\d[\d.,;:]*/
/** Or a time. */
const HAS_WORDS = /\p{Script=Han}{2}|\d:\d\d/u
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
export const findMissed = (seen: Piece[], amounts: Piece[], figures: Piece[]): Piece[] =>
  figures
    .filter(({ text }) => /^[-+]/.test(text) && PLAIN_AMOUNT.test(text))
    .filter((amount) => !amounts.some((other) => isOver(amount, other)))
    .filter((amount) => !seen.some((piece) => isOver(amount, piece) && HAS_WORDS.test(piece.text)))
    .filter((amount, index, all) => all.findIndex((other) => isOver(amount, other)) === index)

export const isOver = (one: Piece, other: Piece) =>
  isAtLevel(one, other) && one.left < other.right && other.left < one.right

/** The amount as other looks at its figures prove it or put it right. Nothing where it stays in doubt. */
export function proveAmount(amount: Piece, figures: Piece[]): string | undefined {
  const looks = [amount, ...figures.filter((other) => other !== amount && isOver(other, amount))]
  const surest = looks
    .filter((look) => look === amount || PLAIN_AMOUNT.test(look.text))
    .reduce((best, look) => (look.confidence > best.confidence ? look : best))
  const alike = looks.filter(({ text }) => digitsIn(text) === digitsIn(surest.text))
  if (surest.confidence < (alike.length > 1 ? TOGETHER : ALONE)) return undefined
  return /^[-+]/.test(surest.text) ? surest.text : amount.text.replace(FIGURES, FIGURES.exec(surest.text)![0])
}

const digitsIn = (text: string) => text.replace(/\D/g, '')
