import { formatMinorTotal } from '@/ledger/money'
import { moneyWithSign } from '@/ledger/money-text'

/** The number that a screen shows. A sum that no number holds exactly is better told roughly than not at all. */
export function shownAmount(minor: bigint, currency: string): number {
  const size = Number(formatMinorTotal(minor < 0n ? -minor : minor, currency))
  return minor < 0n ? -size : size
}

/** The amount within a text, with the sign and the digits of its currency. */
export function tellAmount(minor: bigint, currency: string): string {
  const size = shownAmount(minor < 0n ? -minor : minor, currency)
  return (minor < 0n ? '-' : '') + moneyWithSign(size, currency)
}
