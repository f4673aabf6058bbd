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
