import { validateDate } from '@/ledger/calendar'
import { asSpreadsheetText, writeCsv } from '@/base/csv'
import type { SlicedWork } from '@/base/slices'
import { sumByDay } from '@/ledger/day-groups'
import { formatMinorUnits } from '@/ledger/money'
import { compareWithinDay } from '@/ledger/records'
import type { EntryType, TransactionRow } from '@/ledger/types'
import type { ExportQuestion } from '@/protocol/records'
import { openJournal, type BookOf } from '../journal/journal'
import type { Database } from '../database/database'
import { OF_DAYS, readInPieces } from './portions'
import { makeReadable } from './readable'

/** The import knows these columns, and leaves transfers out. */
const COLUMNS = ['日期', '收支类型', '分类', '金额', '账户', '备注']

const TYPES: Record<EntryType, string> = { EXPENSE: '支出', INCOME: '收入', TRANSFER: '转账' }

/** The records between two days for a spreadsheet, the oldest first. When there are none, the text is empty. */
export function* writeStatement(
  database: Database,
  book: BookOf,
  { start_date, end_date }: ExportQuestion,
): SlicedWork<{ csv: string; count: number }> {
  const journal = openJournal(database, book)
  const period = [validateDate(start_date), validateDate(end_date)]
  const rows = yield* readInPieces(database, book, OF_DAYS, ...period)
  const days = sumByDay(rows.filter(({ is_initial }) => !is_initial)).reverse()
  let csv = ''
  let count = 0
  for (const { items } of days) {
    const records = makeReadable(journal, items).sort((a, b) => compareWithinDay(b, a))
    csv += writeCsv(records.map(cellsOf))
    count += records.length
    yield
  }
  return { csv: csv && writeCsv([COLUMNS]) + csv, count }
}

function cellsOf(row: TransactionRow): string[] {
  const amount = formatMinorUnits(row.amount_minor!, row.currency!)
  const texts = [row.category_name, row.account_name, row.notes].map((text) => asSpreadsheetText(text ?? ''))
  const [category = '', account = '', notes = ''] = texts
  return [row.trans_date, TYPES[row.type], category, amount, account, notes]
}
