import { formatMinorTotal } from '@/ledger/money'

/** The number that a screen shows. A sum that no number holds exactly is better told roughly than not at all. */
export function shownAmount(minor: bigint, currency: string): number {
  const size = Number(formatMinorTotal(minor < 0n ? -minor : minor, currency))
  return minor < 0n ? -size : size
}
