import type { TransactionRow } from '@/ledger/types'

/** What a record is called where it stands in a list. */
export const entryTitle = ({ notes, category_name, type }: TransactionRow) =>
  notes || category_name || (type === 'TRANSFER' ? '账户转账' : '日常消费')

/** What stands before its amount where money in, money out and transfers are listed together. */
export function entrySign({ type, business_kind }: TransactionRow): string {
  if (business_kind === 'SETTLEMENT') return '结清 '
  if (type === 'TRANSFER') return business_kind?.endsWith('_IN') ? '转入 ' : '转出 '
  return type === 'INCOME' ? '+' : '-'
}
