import { evaluateAmountExpression } from '@/ledger/amount-expression'
import { sentenceOf } from '@/base/failure'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { playFeedback } from '@/ui/feedback'
import { hasOperator, pressAmountKey, type AmountKey } from './amount-keys'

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

/**
 * Puts the result in the place of what was typed. Gives it unless it is news: a sum is looked at first. What makes no
 * sense is told, and stays as it is.
 */
export function workOutAmount(typed: TypedAmount, currency: string): number | undefined {
  const isSum = hasOperator(typed.amount)
  try {
    typed.amount &&= evaluateAmountExpression(typed.amount, currency)
    typed.isResult = true
    return isSum ? undefined : Number(typed.amount)
  } catch (error) {
    void showAppAlert(sentenceOf(error, '金额无效'), '请核对金额', '⚠️')
    return undefined
  }
}
