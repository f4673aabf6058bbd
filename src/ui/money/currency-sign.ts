/** What stands beside a sum: the sign that yuan and yen share, or the code of the currency. */
export const currencySign = (currency: string) => (['CNY', 'JPY'].includes(currency) ? '¥' : currency)

/** The same before a figure within a text. */
export function withCurrencySign(figure: string, currency = 'CNY'): string {
  const sign = currencySign(currency)
  return sign === '¥' ? sign + figure : `${sign} ${figure}`
}
