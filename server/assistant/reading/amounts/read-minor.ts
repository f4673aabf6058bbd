import { Failure } from '@/base/failure'
import { writeFigure } from '@/ledger/figures'
import { currencyExponent, toMinorUnits } from '@/ledger/money'
import type { Amount } from './find-amounts'
import { currencyName, meansCurrency } from './currencies'

/** The amount in the smallest unit of a book's currency. What it can't hold is refused with a sentence. */
export function readMinor(amount: Amount, text: string, currency: string): number {
  const name = currencyName(currency)
  const written = text.slice(amount.start, amount.end).trim()
  if (amount.currency && !meansCurrency(amount.currency, currency)) {
    throw new Failure(
      `这个账本记的是${name}，「${written}」是另一种货币。请先在「更多」里的汇率换算器换算，再告诉我是多少${name}。`,
    )
  }
  const digits = currencyExponent(currency)
  const decimals = writeFigure(amount.value).split('.')[1]?.length ?? 0
  if (decimals > digits) {
    const most = digits ? `最多有 ${digits} 位小数` : '没有小数'
    throw new Failure(`${name}的金额${most}，「${written}」记不下。请告诉我准确的金额。`)
  }
  return toMinorUnits(writeFigure(amount.value), currency)
}
