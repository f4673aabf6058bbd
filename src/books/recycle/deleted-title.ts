import type { TransactionRow } from '@/ledger/types'

export const deletedTitle = ({ category_name, type }: TransactionRow) =>
  category_name || (type === 'TRANSFER' ? '账户转账' : '未分类')
