import { entryTags } from '@/ledger/tags'
import type { TransactionRow } from '@/ledger/types'
import { shownAmount } from '../accounting/amounts'
import { guardFigure, guardText } from '../requests/masks'

/** What operators see of a record. */
export function showRecord(row: TransactionRow, currency: string, isUnlocked: boolean) {
  const { id, type, trans_date, category_name, account_name, notes, amount_minor } = row
  return {
    id,
    type,
    trans_date,
    category_name: category_name ?? '',
    account_name: account_name ?? '',
    amount: guardFigure(shownAmount(BigInt(amount_minor!), currency), isUnlocked),
    currency,
    notes: guardText(notes ?? '', isUnlocked),
    tags: isUnlocked ? entryTags(row) : undefined,
  }
}
