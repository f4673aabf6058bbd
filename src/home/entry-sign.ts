import type { TransactionRow } from '@/ledger/types'

/** What stands before an amount where money in, money out and transfers are listed together. */
export function entrySign({ type, business_kind }: TransactionRow): string {
  if (type === 'TRANSFER') return business_kind?.endsWith('_IN') ? '转入 ' : '转出 '
  return type === 'INCOME' ? '+' : '-'
}
