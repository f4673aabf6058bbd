import { moneyText, withCurrencySign } from '@/ledger/money-text'

/** Writes the amounts of a card in its currency. */
export const moneyIn = (currency: string) => (amount?: number) =>
  withCurrencySign(moneyText(amount, currency), currency)
