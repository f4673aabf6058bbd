import { moneyText, withCurrencySign } from '@/ledger/money-text'

export type ReportFormat = ReturnType<typeof createReportFormat>

/** How a report writes the sums of its book. */
export function createReportFormat(currency: string) {
  const figure = (amount: number) => moneyText(amount, currency)
  return {
    currency,
    figure,
    signed: (amount: number) => (amount < 0 ? '' : '+') + figure(amount),
    price: (amount: number) => withCurrencySign(figure(amount), currency),
    roundPrice: (amount: number) => withCurrencySign(Math.round(amount).toLocaleString('zh-CN'), currency),
  }
}
