import { currencyExponent } from '@/ledger/money'

// Reading takes points for dirt now and then: 13.37 becomes 1337.

/** An amount as a picture shows it. */
export interface AmountRead {
  /** In the smallest unit. Several where the point may be lost. */
  meanings: number[]
  /** Not without a point: what follows or precedes it may be lost, too. */
  isClear: boolean
  /** A question mark says so. */
  isDoubtful: boolean
}

const AMOUNT = /(?<![\d.])(-?)(?!0\d)(\d{1,3}(?:,\d{3})+|\d+)(?:[.,](\d+))?(\?)?(?![\d.A-Za-z])/g

/** All amounts in a text that its currency could have. Longer figures are codes and telephones. */
export function findAmounts(text: string, currency: string): AmountRead[] {
  const digits = currencyExponent(currency)
  return [...text.matchAll(AMOUNT)].flatMap(([, sign, whole = '', cents = '', doubt]) => {
    const figures = whole.replaceAll(',', '')
    if (figures.length > 7 || cents.length > digits) return []
    const minor = Number(figures + cents.padEnd(digits, '0')) * (sign ? -1 : 1)
    const hasPoint = !digits || Boolean(cents)
    const mayLackPoint = !hasPoint && figures.length > digits
    return [
      {
        meanings: mayLackPoint ? [minor, minor / 10 ** digits] : [minor],
        isClear: hasPoint && !doubt,
        isDoubtful: Boolean(doubt),
      },
    ]
  })
}
