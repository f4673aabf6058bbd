import { moneyWithSign } from '@/ledger/money-text'

/** Writes the amounts of a card in its currency: ¥68.10, -¥68.10. */
export const moneyIn = (currency: string) => (amount?: number) =>
  ((amount ?? 0) < 0 ? '-' : '') + moneyWithSign(Math.abs(amount ?? 0), currency)
