import { CURRENCY_EXPONENTS, formatMinorUnits } from './money'
import type { TransactionRow } from './types'

/** For what must be rounded. Each is made when it is first needed: a browser that was just started first loads its rules. */
const formats = new Map<number, Intl.NumberFormat>()

/** A sum for the eye: grouped by thousands, with all digits of its currency. */
export function moneyText(value: number | null | undefined, currency = 'CNY'): string {
  const sum = value || 0
  const digits = CURRENCY_EXPONENTS[currency] ?? 2
  const decimal = sum.toFixed(digits)
  // The month's figures are such sums. They stand first on the screen, and do not wait for those rules.
  if (Number(decimal) === sum) return grouped(decimal)

  let format = formats.get(digits)
  if (!format) {
    format = new Intl.NumberFormat('zh-CN', { minimumFractionDigits: digits, maximumFractionDigits: digits })
    formats.set(digits, format)
  }
  return format.format(sum)
}

/** The same with its currency, for a sentence: ¥68.10, KWD 1.234. */
export const moneyWithSign = (value: number | null | undefined, currency?: string) =>
  withCurrencySign(moneyText(value, currency), currency)

/** For what may be no number, which counts as zero. It always has two decimals. */
export const formatAmount = (value: unknown) => moneyText(Number(value))

export interface MoneyParts {
  integer: string
  /** With its point. */
  decimal: string
}

/** For sums with small decimals; a hidden one has none. */
export function splitMoneyText(text: string): MoneyParts {
  const [integer = '', decimals] = text.split('.')
  return { integer, decimal: decimals ? `.${decimals}` : '' }
}

type EntryAmount = Pick<TransactionRow, 'amount' | 'amount_minor' | 'currency'>

/** The amount of a record in the form of `moneyText`, exact to the last digit however large it is. */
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

/** The same with its currency, like `moneyWithSign`. */
export const entryMoney = (entry: EntryAmount) => withCurrencySign(entryAmountText(entry), entry.currency)

/** What stands beside a sum: the sign that yuan and yen share, or the code of the currency. */
export const currencySign = (currency: string) => (['CNY', 'JPY'].includes(currency) ? '¥' : currency)

/** The same before a figure within a text. */
export function withCurrencySign(figure: string, currency = 'CNY'): string {
  const sign = currencySign(currency)
  return sign === '¥' ? sign + figure : `${sign} ${figure}`
}

/** What a person typed the way amounts are shown, `12,500.50`, as a plain decimal. Anything else stays as it is. */
export const ungrouped = (typed: string) =>
  /^\s*[+-]?\d{1,3}(,\d{3})+(\.\d*)?\s*$/.test(typed) ? typed.replaceAll(',', '') : typed

const grouped = (decimal: string) =>
  decimal.replace(/^-?\d+/, (whole) => whole.replace(/\B(?=(\d{3})+$)/g, ','))
