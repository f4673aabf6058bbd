import { Failure } from '@/base/failure'
import { formatMinorUnits } from './money'

/** Reads a whole number of minor units, which as text may be of any size. */
export function readExact(value: unknown): bigint {
  if (typeof value === 'number' && Number.isSafeInteger(value)) return BigInt(value)
  if (typeof value === 'string' && value.length < 100 && /^-?\d+$/.test(value)) return BigInt(value)
  throw new Failure('金额事实缺少精确整数')
}

/** The exact sum as the number that a screen shows. */
export function showExact(total: bigint, currency: string, failure = '财务合计超出安全展示范围'): number {
  const minor = Number(total)
  if (!Number.isSafeInteger(minor)) throw new Failure(failure)
  return Number(formatMinorUnits(minor, currency))
}

export function sumExact(amounts: Iterable<bigint>): bigint {
  let total = 0n
  for (const amount of amounts) total += amount
  return total
}

/** The share of a part in the whole, with one decimal. */
export const percentOf = (part: bigint, whole: bigint) =>
  whole > 0n ? Number((part * 1000n + whole / 2n) / whole) / 10 : 0
