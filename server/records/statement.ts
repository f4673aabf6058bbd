import { validateDate } from '@/ledger/calendar'
import { asSpreadsheetText, writeCsv } from '@/ledger/csv'
import { formatMinorUnits } from '@/ledger/money'
import { compareEntriesDesc } from '@/ledger/records'
import type { EntryType, TransactionRow } from '@/ledger/types'
import type { ExportQuestion } from '@/protocol/records'
import type { Journal } from '../books/journal'
import { makeReadable } from './readable'

/** The import knows these columns, and leaves transfers out. */
const COLUMNS = ['日期', '收支类型', '分类', '金额', '账户', '备注']

const TYPES: Record<EntryType, string> = { EXPENSE: '支出', INCOME: '收入', TRANSFER: '转账' }

/** The records between two days for a spreadsheet, the oldest first. When there are none, the text is empty. */
export function writeStatement(journal: Journal, { start_date, end_date }: ExportQuestion) {
  const days = journal.listDays(validateDate(start_date), validateDate(end_date))
  const records = makeReadable(
    journal,
    days.filter(({ is_initial }) => !is_initial),
  ).sort((a, b) => compareEntriesDesc(b, a))
  const csv = records.length ? writeCsv([COLUMNS, ...records.map(cellsOf)]) : ''
  return { csv, count: records.length }
}

function cellsOf(row: TransactionRow): string[] {
  const amount = formatMinorUnits(row.amount_minor!, row.currency!)
  const texts = [row.category_name, row.account_name, row.notes].map((text) => asSpreadsheetText(text ?? ''))
  const [category = '', account = '', notes = ''] = texts
  return [row.trans_date, TYPES[row.type], category, amount, account, notes]
}
