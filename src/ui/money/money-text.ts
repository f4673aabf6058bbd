import { CURRENCY_EXPONENTS, formatMinorUnits } from '@/ledger/money'
import type { TransactionRow } from '@/ledger/types'
import { withCurrencySign } from '@/ledger/money-text'

export { moneyText } from '@/ledger/money-text'

/** For sums with small decimals; a hidden one has none. */
export function splitMoneyText(text: string): { integer: string; decimal: string } {
  const [integer = '', decimals] = text.split('.')
  return { integer, decimal: decimals ? `.${decimals}` : '' }
}

/** The amount of a record in the same form, exact to the last digit however large it is. */
export function entryAmountText({ amount, amount_minor, currency = 'CNY' }: EntryAmount): string {
  const digits = CURRENCY_EXPONENTS[currency]
  if (digits !== undefined && Number.isSafeInteger(amount_minor)) {
    return grouped(formatMinorUnits(amount_minor!, currency))
  }
  const [, whole, fraction = ''] = /^(-?\d+)(?:\.(\d+))?$/.exec(String(amount)) ?? []
  if (!whole) return String(amount)
  const decimals = fraction.padEnd(digits ?? 2, '0')
  return grouped(decimals ? `${whole}.${decimals}` : whole)
}

/** The same with its currency, for a sentence: ¥68.10, KWD 1.234. */
export const entryMoney = (entry: EntryAmount) => withCurrencySign(entryAmountText(entry), entry.currency)

type EntryAmount = Pick<TransactionRow, 'amount' | 'amount_minor' | 'currency'>

const grouped = (decimal: string) =>
  decimal.replace(/^-?\d+/, (whole) => whole.replace(/\B(?=(\d{3})+$)/g, ','))
