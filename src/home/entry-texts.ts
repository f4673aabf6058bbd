import type { TransactionRow } from '@/ledger/types'

/** What a record is called where it stands in a list. */
export const entryTitle = ({ notes, category_name, type }: TransactionRow) =>
  notes || category_name || (type === 'TRANSFER' ? '账户转账' : '日常消费')

/** What stands before its amount where money in, money out and transfers are listed together. */
export function entrySign({ type, business_kind }: TransactionRow): string {
  // A debt that was paid without an account has left none and reached none.
  if (business_kind === 'SETTLEMENT') return ''
  if (type === 'TRANSFER') return business_kind?.endsWith('_IN') ? '转入 ' : '转出 '
  return type === 'INCOME' ? '+' : '-'
}
