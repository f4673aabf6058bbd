import type { PaymentRead } from './read-payments'

/**
 * The payments of several pictures, which may overlap: what two of them show is one payment, and what one of them shows
 * twice is two. Names are read a little differently each time, so they don't tell payments apart.
 */
export function mergePayments(pictures: PaymentRead[][]): PaymentRead[] {
  const whole = pictures.map((payments) => payments.filter(({ day }) => day))
  const merged: PaymentRead[] = []
  for (const payments of whole) {
    const known = countEach(merged)
    for (const payment of payments) {
      const left = known.get(paymentKey(payment)) ?? 0
      if (left) known.set(paymentKey(payment), left - 1)
      else merged.push(payment)
    }
  }
  // At the edge of a picture a payment may be cut off from its day. The next one shows all of it.
  const cut = pictures.flatMap((payments, index) => {
    const others = new Set(whole.flatMap((other, place) => (place === index ? [] : other.map(sumKey))))
    return payments.filter((payment) => !payment.day && !others.has(sumKey(payment)))
  })
  return [...merged, ...cut]
}

/** What a payment is known by: its minute, kind and amount. */
export const paymentKey = ({ day, time, ...payment }: PaymentRead) =>
  [day, time ?? '', sumKey(payment)].join(' ')

const sumKey = ({ kind, amount_minor }: Pick<PaymentRead, 'kind' | 'amount_minor'>) =>
  `${kind ?? ''} ${amount_minor ?? ''}`

function countEach(payments: PaymentRead[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const key of payments.map(paymentKey)) counts.set(key, (counts.get(key) ?? 0) + 1)
  return counts
}
