import { Failure } from '@/base/failure'
import type { TransactionRow } from './types'

const DIGITS_OF_CURRENCIES: [digits: number, codes: string][] = [
  [0, 'CLP ISK JPY KRW VND'],
  [2, 'AED AUD BRL CAD CHF CNY COP CZK DKK EUR GBP HKD HUF IDR ILS INR MXN'],
  [2, 'MYR NOK NZD PHP PLN QAR RUB SAR SEK SGD THB TRY TWD UAH USD ZAR'],
  [3, 'BHD KWD OMR TND'],
  [4, 'CLF'],
]

/** The supported currencies and the digits of their smallest unit. */
export const CURRENCY_EXPONENTS: Readonly<Record<string, number>> = Object.fromEntries(
  DIGITS_OF_CURRENCIES.flatMap(([digits, codes]) => codes.split(' ').map((code) => [code, digits])),
)

/** Ten-thousandths of the main unit in one smallest unit, for every currency whose digits are not two. */
const UNUSUAL_UNITS = new Map(
  Object.entries(CURRENCY_EXPONENTS)
    .filter(([, digits]) => digits !== 2)
    .map(([code, digits]) => [code, 10 ** (4 - digits)]),
)

const LONGEST_AMOUNT = 128
const DECIMAL = /^\+?(\d+)(?:\.(\d*))?$/

export function currencyExponent(currency: string): number {
  const digits = Object.hasOwn(CURRENCY_EXPONENTS, currency) ? CURRENCY_EXPONENTS[currency] : undefined
  if (digits === undefined) throw new Failure('不支持的币种，请核对账本币种')
  return digits
}

/** Reads the amount of a record, which is above zero, in the smallest unit of a currency with so many digits. */
export function parseMinorUnits(amount: unknown, digits: number): number {
  if (!Number.isInteger(digits) || digits < 0 || digits > 4) throw new Failure('币种精度无效')
  if (typeof amount !== 'number' && typeof amount !== 'string') throw new Failure('金额必须为有效十进制数')

  const text = String(amount).trim()
  const parts = text.length <= LONGEST_AMOUNT ? DECIMAL.exec(text) : null
  if (!parts) throw new Failure('金额必须为有限正数，不能使用科学计数法')

  const [, whole = '', fraction = ''] = parts
  if (/[1-9]/.test(fraction.slice(digits))) throw new Failure(`金额最多支持 ${digits} 位小数`)

  const minor = Number(whole + fraction.slice(0, digits).padEnd(digits, '0'))
  if (minor === 0 || !Number.isSafeInteger(minor)) throw new Failure('金额必须大于零且在安全范围内')
  return minor
}

export function toMinorUnits(amount: unknown, currency = 'CNY'): number {
  return parseMinorUnits(amount, currencyExponent(currency))
}

/** Reads a balance, which may be zero or negative. */
export function parseBalanceMinor(balance: unknown, currency = 'CNY'): number {
  if (typeof balance !== 'number' && typeof balance !== 'string') throw new Failure('余额必须为有效十进制数')

  const text = String(balance).trim()
  const negative = text.startsWith('-')
  const magnitude = negative ? text.slice(1) : text
  const digits = currencyExponent(currency)
  if (text.length > LONGEST_AMOUNT || !DECIMAL.test(magnitude)) {
    throw new Failure('余额必须为完整十进制数，不能使用科学计数法')
  }
  if (!/[1-9]/.test(magnitude)) return 0
  const minor = parseMinorUnits(magnitude, digits)
  return negative ? -minor : minor
}

/** Writes minor units as decimal text with all digits of the currency: 5 CNY cents are `0.05`. */
export function formatMinorUnits(minor: number, currency = 'CNY'): string {
  if (!Number.isSafeInteger(minor)) throw new Failure('整数金额超出安全范围')
  const magnitude = formatMinorTotal(Math.abs(minor), currency)
  return minor < 0 ? `-${magnitude}` : magnitude
}

/** Like `formatMinorUnits`, for a sum of any size that is not negative. */
export function formatMinorTotal(total: number | bigint, currency: string): string {
  const digits = currencyExponent(currency)
  const text = String(total).padStart(digits + 1, '0')
  return digits ? `${text.slice(0, -digits)}.${text.slice(-digits)}` : text
}

/**
 * The amount of a record in ten-thousandths of the main unit, which all currencies can be shown and summed in. Unlike
 * the readers above it takes any currency, since a list must show whatever the ledger holds.
 */
export function toTenThousandths(
  record: Pick<TransactionRow, 'currency' | 'amount_minor' | 'amount'>,
): bigint {
  const { currency = 'CNY', amount_minor, amount } = record
  if (Number.isSafeInteger(amount_minor)) {
    const unit = currency === 'CNY' ? 100 : (UNUSUAL_UNITS.get(currency.toUpperCase()) ?? 100)
    // Multiplying big numbers takes long.
    const product = amount_minor! * unit
    return Number.isSafeInteger(product) ? BigInt(product) : BigInt(amount_minor!) * BigInt(unit)
  }
  return decimalTenThousandths(amount)
}

export function tenThousandthsToNumber(total: bigint): number {
  const number = Number(total)
  // A division would round large sums a second time.
  return Number.isSafeInteger(number) ? number / 10_000 : Number(`${total}e-4`)
}

export interface MonthSummary {
  month_income: number
  month_expense: number
  month_balance: number
}

export function sumMonthlySummaries(rows: MonthSummary[]) {
  const sum = (field: keyof MonthSummary) => {
    const values = rows.map((row) => row[field])
    if (!values.every(Number.isFinite)) throw new Failure('账单汇总金额不完整')
    return tenThousandthsToNumber(values.reduce((total, value) => total + decimalTenThousandths(value), 0n))
  }
  return { income: sum('month_income'), expense: sum('month_expense'), balance: sum('month_balance') }
}

function decimalTenThousandths(amount: string | number | undefined): bigint {
  const text = String(amount || 0)
  const [, sign, whole = '', fraction = ''] = /^(-?)(\d+)(?:\.(\d{1,4}))?$/.exec(text) ?? []
  if (whole) return BigInt(`${sign}${whole}${fraction.padEnd(4, '0')}`)

  const rounded = Math.round(Number(text) * 10_000)
  if (!Number.isFinite(rounded)) throw new Failure('金额必须为有效十进制数')
  return BigInt(rounded)
}
