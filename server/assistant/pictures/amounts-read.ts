import { currencyExponent } from '@/ledger/money'

// Reading takes points for dirt now and then: 13.37 becomes 1337.

/** An amount as a picture shows it. */
export interface AmountRead {
  /** In the smallest unit. Several where it is not sure that the point was read. */
  meanings: number[]
}

const AMOUNT = /(?<![\d.])(-?)(\d{1,3}(?:,\d{3})+|\d+)(?:[.,](\d+))?(?![\d.])/g

/** All amounts in a text that its currency could have. Longer figures are codes and telephones. */
export function findAmounts(text: string, currency: string): AmountRead[] {
  const digits = currencyExponent(currency)
  return [...text.matchAll(AMOUNT)].flatMap(([, sign, whole = '', cents = '']) => {
    const figures = whole.replaceAll(',', '')
    if (figures.length > 7 || cents.length > digits) return []
    const minor = Number(figures + cents.padEnd(digits, '0')) * (sign ? -1 : 1)
    const lacksPoint = digits > 0 && !cents && figures.length > digits
    return [{ meanings: lacksPoint ? [minor, minor / 10 ** digits] : [minor] }]
  })
}

export const isClear = ({ meanings }: AmountRead) => meanings.length === 1
