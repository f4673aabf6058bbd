/*
 * Turns a recurring bill into the strings of a form and back. `billForm` fills in defaults for a
 * new bill, and `readBillForm` checks what was typed and throws a `Failure` with the message to
 * show.
 */
import { formatLocalDate } from '@/ledger/calendar'
import { Failure } from '@/base/failure'
import type { BillCadence, RecurringBill } from '@/protocol/recurring-bills'
import { recurringBillAmount } from './bills'

/** A recurring bill as it is typed. */
export interface BillForm {
  merchant_name: string
  amount: string
  cadence: BillCadence
  next_date: string
}

export const billForm = (bill?: RecurringBill): BillForm => ({
  merchant_name: bill?.merchant_name ?? '',
  amount: bill ? String(recurringBillAmount(bill)) : '',
  cadence: bill?.cadence ?? 'MONTHLY',
  next_date: bill?.next_window?.start || formatLocalDate(),
})

export function readBillForm(form: BillForm, edited?: RecurringBill) {
  const { amount: typed, cadence, next_date: day } = form
  const merchant_name = form.merchant_name.trim()
  if (!merchant_name) throw new Failure('请输入商户或周期项目名称')
  const amount = Number.parseFloat(typed.replaceAll(',', ''))
  // Negated so that NaN from unreadable text is refused along with zero and negatives.
  if (!(amount > 0)) throw new Failure('请输入有效的金额')
  // A window of several days stays one, as long as nobody chooses another day.
  const isChosen = day && day !== edited?.next_window?.start
  // An undefined window means the day was left blank or untouched.
  return { merchant_name, amount, cadence, next_window: isChosen ? { start: day, end: day } : undefined }
}
