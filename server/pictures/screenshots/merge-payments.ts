import type { PaymentRead } from './read-payments'

/**
 * The payments of several pictures, which may overlap: what two of them show is one payment, and what one of them shows
 * twice is two. Names are read a little differently each time, so they don't tell payments apart.
 */
export function mergePayments(pictures: PaymentRead[][]): PaymentRead[] {
  const merged: PaymentRead[] = []
  for (const payments of pictures) {
    const known = countEach(merged)
    const others = pictures.filter((other) => other !== payments).flat()
    for (const payment of payments) {
      if (others.some((other) => isPartOf(payment, other))) continue
      const left = known.get(paymentKey(payment)) ?? 0
      if (left) known.set(paymentKey(payment), left - 1)
      else merged.push(payment)
    }
  }
  return merged
}

/** At the edge of a picture a payment may be cut off from its day, or lack its amount. Another one shows all of it. */
function isPartOf(payment: PaymentRead, other: PaymentRead): boolean {
  if (!other.day || (payment.day && payment.amount_minor)) return false
  if (payment.day) {
    return Boolean(other.amount_minor) && payment.day === other.day && payment.time === other.time
  }
  return payment.amount_minor && other.amount_minor
    ? sumKey(payment) === sumKey(other)
    : payment.merchant === other.merchant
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
