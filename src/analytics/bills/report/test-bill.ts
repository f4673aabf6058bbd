import { showDay, sumByDay } from '@/ledger/day-groups'
import type { MonthView, TransactionRow } from '@/ledger/types'

/** A record as `05-03 餐饮 12.5`; with a "+" before the amount it is an income. */
function entry(text: string, details: Partial<TransactionRow> = {}): TransactionRow {
  const [day, category_name, amount = ''] = text.split(' ')
  return {
    id: text,
    type: amount.startsWith('+') ? 'INCOME' : 'EXPENSE',
    trans_date: `2025-${day}`,
    category_name,
    amount: amount.replace('+', ''),
    ...details,
  } as TransactionRow
}

/** A month or year as the device adds it up. */
export function billOf(texts: string[], details?: Partial<TransactionRow>): MonthView {
  const days = [...sumByDay(texts.map((text) => entry(text, details)))].map(showDay)
  const sum = (field: 'total_income' | 'total_expense') => days.reduce((total, day) => total + day[field], 0)
  const [total_income, total_expense] = [sum('total_income'), sum('total_expense')]
  return {
    year_month: '',
    coverage: '',
    total_income,
    total_expense,
    balance: total_income - total_expense,
    days,
  }
}
