import { formatMinorTotal } from '@/ledger/money'

/** An exact amount of any size, negative ones too, as decimal text. */
export function formatExact(minor: bigint, currency: string): string {
  return minor < 0n ? `-${formatMinorTotal(-minor, currency)}` : formatMinorTotal(minor, currency)
}

/** The same as the number that a screen shows. */
export const showExact = (minor: bigint, currency: string) => Number(formatExact(minor, currency))

export const sumExact = (amounts: bigint[]) => amounts.reduce((total, amount) => total + amount, 0n)

/** The share of a part in the whole, with one decimal. */
export const percentOf = (part: bigint, whole: bigint) =>
  whole > 0n ? Number((part * 1000n + whole / 2n) / whole) / 10 : 0
