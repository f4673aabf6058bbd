import { formatMinorUnits, toMinorUnits } from '@/ledger/money'

/** What stands in a field for an amount: a number that was offered, or typed text. */
export type AmountInput = number | string

/** Writes it with all digits of the currency, or refuses it. A budget may be zero. */
export function normalizeBudgetAmount(typed: AmountInput, currency: string): string {
  const text = String(typed).trim()
  const isZero = /^\+?0+(\.0*)?$/.test(text)
  return formatMinorUnits(isZero ? 0 : toMinorUnits(text, currency), currency)
}

/** Nothing to add yet. Text that is no number is left to whoever refuses it with a reason. */
export const isNothing = (typed: AmountInput) => String(typed).trim() === '' || Number(typed) <= 0
