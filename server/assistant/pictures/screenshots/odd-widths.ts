import type { Piece } from '../pieces'

/** How wide signs are against a figure in most fonts. */
const WIDTHS: [signs: RegExp, width: number][] = [
  [/\d/g, 1],
  [/[+十二¥Y]/g, 1.05],
  [/[-—–−一=]/g, 0.6],
  [/[.,;:]+/g, 0.47],
  [/[支出收入元]/g, 1.8],
]
const COMMA = 0.47
/** In some fonts a 1 is narrower than other figures, by up to so much. */
const NARROW = 0.3
const TOLERANCE = 0.5
const FEW = 4

/**
 * Reading doubles a figure now and then, or swallows one: 159.38 becomes 1529.38. The amounts of a list are written alike, so
 * that such a one is found by being too narrow or too wide for its figures.
 */
export function findOddWidths(amounts: Piece[]): Set<Piece> {
  if (amounts.length < FEW) return new Set()
  const sizes = amounts.map((amount) => widthOf(amount) / figuresOf(amount)).sort((a, b) => a - b)
  const size = sizes[Math.floor(sizes.length / 2)]!
  return new Set(
    amounts.filter((amount) => {
      const excess = widthOf(amount) / size - figuresOf(amount)
      const narrow = NARROW * countOf(amount, /1/g)
      const unreadCommas = COMMA * countOf(amount, /\d(?=(?:\d{3})+(?:\.|$))/g)
      return excess < -narrow - TOLERANCE || excess > unreadCommas + TOLERANCE
    }),
  )
}

const widthOf = ({ left, right }: Piece) => right - left

/** The width that an amount should have, in figures. */
const figuresOf = (amount: Piece) =>
  WIDTHS.reduce((sum, [signs, width]) => sum + width * countOf(amount, signs), 0)

const countOf = ({ text }: Piece, signs: RegExp) => text.match(signs)?.length ?? 0
