import { formatMinorTotal } from '@/ledger/money'

/** An exact amount of any size, negative ones too, as decimal text. */
export function formatExact(minor: bigint, currency: string): string {
  return minor < 0n ? `-${formatMinorTotal(-minor, currency)}` : formatMinorTotal(minor, currency)
}

/** The same as the number that a screen shows. */
export const showExact = (minor: bigint, currency: string) => Number(formatExact(minor, currency))
