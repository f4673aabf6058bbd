import { CURRENCY_EXPONENTS } from './money'

const formats = new Map<number, Intl.NumberFormat>()

/** A sum for the eye: grouped by thousands, with all digits of its currency. */
export function moneyText(value: number | null | undefined, currency = 'CNY'): string {
  const digits = CURRENCY_EXPONENTS[currency] ?? 2
  let format = formats.get(digits)
  if (!format) {
    format = new Intl.NumberFormat('zh-CN', { minimumFractionDigits: digits, maximumFractionDigits: digits })
    formats.set(digits, format)
  }
  return format.format(value || 0)
}

/** What stands beside a sum: the sign that yuan and yen share, or the code of the currency. */
export const currencySign = (currency: string) => (['CNY', 'JPY'].includes(currency) ? '¥' : currency)

/** The same before a figure within a text. */
export function withCurrencySign(figure: string, currency = 'CNY'): string {
  const sign = currencySign(currency)
  return sign === '¥' ? sign + figure : `${sign} ${figure}`
}
