import { dayName } from '@/ledger/date-names'
import { isDate, readMonth } from '@/ledger/dates'
import { entryMoney } from '@/ledger/money-text'

/** A record, a category or an account as one side has it: whatever fields that side knows. */
export type Side = Record<string, any>

export const NOTHING = '—'

export const plainText = (value: unknown) =>
  typeof value === 'number' || (typeof value === 'string' && value) ? String(value) : NOTHING

export const amountText = ({ amount, currency }: Side) => moneyOf(amount, currency)

/** The balance that an adjustment aims at, or else the present one. */
export const balanceText = ({ new_balance, current_balance, currency }: Side) =>
  moneyOf(new_balance ?? current_balance, currency)

export function dayText(date: unknown): string {
  const text = plainText(date)
  return isDate(text) ? `${readMonth(text).year}年${dayName(text)}` : text
}

function moneyOf(amount?: string | number | null, currency = 'CNY'): string {
  if (amount === undefined || amount === null) return NOTHING
  return entryMoney({ amount, currency })
}
