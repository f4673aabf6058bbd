import { validateDate } from '@/ledger/calendar'
import { asSpreadsheetText, writeCsv } from '@/base/csv'
import { formatMinorUnits } from '@/ledger/money'
import { compareEntriesDesc } from '@/ledger/records'
import type { EntryType, TransactionRow } from '@/ledger/types'
import type { ExportQuestion } from '@/protocol/records'
import { openJournal, type BookOf, type Journal } from '../journal/journal'
import { readMonths } from '../journal/months'
import type { Database } from '../database/database'
import { inTurns } from '../requests/in-turns'
import { makeReadable } from './readable'

/** The import knows these columns, and leaves transfers out. */
const COLUMNS = ['日期', '收支类型', '分类', '金额', '账户', '备注']

const TYPES: Record<EntryType, string> = { EXPENSE: '支出', INCOME: '收入', TRANSFER: '转账' }

/** The records between two days for a spreadsheet, the oldest first. When there are none, the text is empty. */
export async function writeStatement(
  database: Database,
  book: BookOf,
  { start_date, end_date }: ExportQuestion,
) {
  const journal = openJournal(database, book)
  const days = { first: validateDate(start_date), last: validateDate(end_date) }
  const months = await inTurns(
    readMonths(database, book.id, days, ({ first, last }) =>
      writeMonth(journal, journal.listDays(first, last)),
    ),
  )
  const csv = months.map((month) => month.csv).join('')
  const count = months.reduce((sum, month) => sum + month.count, 0)
  return { csv: csv && writeCsv([COLUMNS]) + csv, count }
}

function writeMonth(journal: Journal, month: TransactionRow[]) {
  const rows = month.filter(({ is_initial }) => !is_initial)
  const records = makeReadable(journal, rows).sort((a, b) => compareEntriesDesc(b, a))
  return { csv: writeCsv(records.map(cellsOf)), count: records.length }
}

function cellsOf(row: TransactionRow): string[] {
  const amount = formatMinorUnits(row.amount_minor!, row.currency!)
  const texts = [row.category_name, row.account_name, row.notes].map((text) => asSpreadsheetText(text ?? ''))
  const [category = '', account = '', notes = ''] = texts
  return [row.trans_date, TYPES[row.type], category, amount, account, notes]
}
