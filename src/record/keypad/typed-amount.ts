import { evaluateAmountExpression } from '@/ledger/amount-expression'
import { getCurrentBookCurrency } from '@/link/books/books'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { playFeedback } from '@/ui/feedback'
import { pressAmountKey, type AmountKey } from './amount-keys'

export interface TypedAmount {
  /** As typed, such as `5+3`. */
  amount: string
  /** The amount was worked out and not typed: the next digit begins a new one. */
  isResult: boolean
}

export function typeAmount(typed: TypedAmount, key: AmountKey) {
  playFeedback(key === 'Backspace' ? 'delete' : 'tap')
  const beginsAnew = typed.isResult && /[\d.]/.test(key)
  typed.amount = pressAmountKey(beginsAnew ? '' : typed.amount, key)
  typed.isResult = false
}

/** Puts the result in the place of what was typed. What makes no sense is told, stays as it is, and counts as zero. */
export function workOutAmount(typed: TypedAmount, currency = getCurrentBookCurrency()): number {
  if (!typed.amount) return 0
  try {
    typed.amount = evaluateAmountExpression(typed.amount, currency)
    typed.isResult = true
    return Number(typed.amount)
  } catch (error) {
    void showAppAlert((error as Error).message || '金额无效', '请核对金额', '⚠️')
    return 0
  }
}
