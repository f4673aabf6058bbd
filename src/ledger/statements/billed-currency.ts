import { CURRENCY_EXPONENTS } from '../money'
import { textAt, type Columns } from './columns'

const NAMES: [code: string, names: RegExp][] = [
  ['CNY', /人民币|RMB/],
  ['USD', /美元/],
  ['HKD', /港[币元]/],
  ['EUR', /欧元/],
  ['JPY', /日[元圆]/],
  ['GBP', /英镑/],
]

/** The currency in which a payment was billed, if its line names one that we know. */
export function billedCurrency(
  { billedIn, currency, amount, expense }: Columns,
  cells: string[],
): string | undefined {
  // Beside two amounts a bare 币种 is that of the shop.
  const isOfShop = Math.max(amount.length, expense.length) > 1
  const text = textAt(isOfShop ? billedIn : [...billedIn, ...currency], cells).toUpperCase()
  const code = /[A-Z]{3}/.exec(text)?.[0] ?? ''
  return NAMES.find(([, names]) => names.test(text))?.[0] ?? (code in CURRENCY_EXPONENTS ? code : undefined)
}
