import type { Piece } from '../pieces'
import type { Look } from '../read-pictures'
import { findAmounts, readPayments, type PaymentRead } from './read-payments'
import { columnOf } from '../sure-amounts'

/** Reads the payments in a screenshot. One figure in fifty is misread, so that the amounts get a look of their own. */
export async function readScreenshot(look: Look, today: string, currency: string): Promise<PaymentRead[]> {
  const read = async (lines: Piece[][]) => {
    const amounts = findAmounts(lines)
    if (!amounts.length) return []
    const column = columnOf(amounts)
    const figures = (await look('figures', column)).flat()
    const payments = readPayments(lines, figures, today, currency)
    if (payments.every(({ amount_minor }) => amount_minor)) return payments
    const others = (await look('lightFigures', column)).flat()
    return readPayments(lines, [...figures, ...others], today, currency)
  }
  const payments = await read(await look('scattered'))
  if (countDays(payments) >= 0.75 * payments.length) return payments
  // Light lists write their days in a pale grey.
  const others = await read(await look('pale'))
  return others.length >= payments.length && countDays(others) > countDays(payments) ? others : payments
}

const countDays = (payments: PaymentRead[]) => payments.filter(({ day }) => day).length

/** Far enough apart for the rules to take each line for a payment of its own. */
const HEIGHT = 20
const AMOUNTS_FROM = 1000

/**
 * The payments that somebody else has read there, each in a line: `滴滴出行 | 12月30日 09:05 | -18.60`. The same rules judge
 * them as if they stood in a list.
 */
export function readLines(lines: string[], today: string, currency: string): PaymentRead[] {
  const pieces = lines.flatMap((line, index) => {
    const [name = '', moment = '', amount = ''] = line.replace(/^\s*\|/, '').split('|')
    const top = index * 5 * HEIGHT
    return [pieceAt(name, 0, top), pieceAt(amount, AMOUNTS_FROM, top), pieceAt(moment, 0, top + 1.5 * HEIGHT)]
  })
  return readPayments([pieces.filter(({ text }) => text)], [], today, currency)
}

const pieceAt = (text: string, left: number, top: number): Piece => ({
  text: text.trim(),
  left,
  right: left + AMOUNTS_FROM / 2,
  top,
  bottom: top + HEIGHT,
  confidence: 100,
})
