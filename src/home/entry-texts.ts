import type { TransactionRow } from '@/ledger/types'
import { withCurrencySign } from '@/ui/currency-sign'
import { entryAmountText } from '@/ui/money-text'

/** What a record is called where it stands in a list. */
export const entryTitle = ({ notes, category_name }: TransactionRow) => notes || category_name || '日常消费'

export const entryMoney = (row: TransactionRow) => withCurrencySign(entryAmountText(row), row.currency)
