import type { Piece } from '../pieces'
import type { Area, Writing } from '../read-pictures'
import { columnOf, proveAmount } from '../sure-amounts'

type Look = (writing: Writing, area?: Area) => Promise<Piece[][]>

/** Not the end of a day or a time. */
const NUMBER = /(?<![\d:/-])[-+]?\d[\d.,]*$/
const PRICE = /\d[.,]\d\d$/

/** The lines on the photo of a receipt. A question mark follows a price of which two looks are not sure. */
export async function readPhoto(look: Look): Promise<Piece[][]> {
  const lines = await look('lines')
  const numbers = lines.flatMap((pieces) => pieces.filter(({ text }) => NUMBER.test(text)).slice(-1))
  const clear = numbers.filter(({ text }) => PRICE.test(text))
  if (!clear.length) return lines

  const column = columnOf(clear)
  const figures = (await look('prices', column)).flat()
  const prices = numbers.filter(({ right }) => right > column.left + column.width / 2)
  const prove = (piece: Piece): Piece => {
    const [price] = NUMBER.exec(piece.text)!
    const proven = proveAmount({ ...piece, text: price }, figures) ?? `${price}?`
    return { ...piece, text: piece.text.slice(0, -price.length) + proven }
  }
  return lines.map((pieces) => pieces.map((piece) => (prices.includes(piece) ? prove(piece) : piece)))
}
