import { Failure } from '@/base/failure'

/** Reads an amount with at most two decimals, for tools that count in cents whatever the book's currency. */
export function parseCents(text: string, allowNegative = false): bigint {
  const [, minus, whole, fraction = ''] = /^(-?)(\d+)(?:\.(\d{1,2}))?$/.exec(text.trim()) ?? []
  if (!whole || (minus && !allowNegative)) throw new Failure('金额请使用普通十进制，最多两位小数')

  const magnitude = BigInt(whole + fraction.padEnd(2, '0'))
  if (magnitude > Number.MAX_SAFE_INTEGER) throw new Failure('金额超过安全计算范围')
  return minus ? -magnitude : magnitude
}

export function formatCents(cents: bigint): string {
  const digits = String(magnitudeOf(cents)).padStart(3, '0')
  return `${cents < 0n ? '-' : ''}${digits.slice(0, -2)}.${digits.slice(-2)}`
}

/** `a × b ÷ c` for a positive `c`, rounded to the nearest whole number; halves go away from zero. */
export function roundDivide(a: bigint, b: bigint, c: bigint): bigint {
  const product = a * b
  const rounded = (magnitudeOf(product) + c / 2n) / c
  return product < 0n ? -rounded : rounded
}

const magnitudeOf = (value: bigint) => (value < 0n ? -value : value)
