import type { Piece } from '../pieces'
import type { Look } from '../read-pictures'
import { columnOf, proveAmount } from '../sure-amounts'

/** Not the end of a day or a time. Behind it may stand 元, or what the edge of the paper was taken for. */
const NUMBER = /(?<![\d:/-])[-+]?\d[\d.,]*(?= ?\p{Script=Han}?$)/u
const PRICE = /\d[.,]\d\d$/

/** Lines that somebody else has read on it. Each price stays in doubt until the total proves it. */
export const doubtLines = (lines: string[]): Piece[][] =>
  lines.map((line) => [
    { text: line.trim().replace(NUMBER, '$&?'), left: 0, right: 0, top: 0, bottom: 0, confidence: 100 },
  ])

/** The lines on the photo of a receipt. A question mark follows a price of which two looks are not sure. */
export async function readPhoto(look: Look): Promise<Piece[][]> {
  const lines = await look('lines')
  const numbers = lines.flatMap((pieces) => pieces.filter(({ text }) => NUMBER.test(text)).slice(-1))
  if (!numbers.length) return lines

  const clear = numbers.filter(({ text }) => PRICE.test(text))
  const column = columnOf(clear.length ? clear : numbers)
  const figures = (await look('prices', column)).flat()
  const prices = numbers.filter(({ right }) => right > column.left + column.width / 2)
  const prove = (piece: Piece): Piece => ({
    ...piece,
    text: piece.text.replace(
      NUMBER,
      (price) => proveAmount({ ...piece, text: price }, figures) ?? `${price}?`,
    ),
  })
  return lines.map((pieces) => pieces.map((piece) => (prices.includes(piece) ? prove(piece) : piece)))
}
