import { setImmediate } from 'node:timers/promises'
import { validateDate } from '@/ledger/calendar'
import { asSpreadsheetText, writeCsv } from '@/base/csv'
import { formatMinorUnits } from '@/ledger/money'
import { compareEntriesDesc } from '@/ledger/records'
import { finishInSlices, finishNow, type SlicedWork } from '@/base/slices'
import type { EntryType, TransactionRow } from '@/ledger/types'
import type { ExportQuestion } from '@/protocol/records'
import { openJournal, type BookOf, type Journal } from '../books/journal'
import { monthsOf } from '../books/months'
import type { Database } from '../database/database'
import { makeReadable } from './readable'

/** The import knows these columns, and leaves transfers out. */
const COLUMNS = ['日期', '收支类型', '分类', '金额', '账户', '备注']

interface Statement {
  csv: string
  count: number
}

const TYPES: Record<EntryType, string> = { EXPENSE: '支出', INCOME: '收入', TRANSFER: '转账' }

/** The records between two days for a spreadsheet, the oldest first. When there are none, the text is empty. */
export async function writeStatement(
  database: Database,
  book: BookOf,
  { start_date, end_date }: ExportQuestion,
) {
  const journal = openJournal(database, book)
  const days = { first: validateDate(start_date), last: validateDate(end_date) }
  const write = () => writeMonths(journal, monthsOf(database, book.id, days))
  const seq = journal.latestSeq()
  // Others are heard in between.
  const statement = await finishInSlices(write(), () => setImmediate())
  // A record that has moved to another month meanwhile may stand there twice, or not at all.
  return journal.latestSeq() === seq ? statement : finishNow(write())
}

function* writeMonths(journal: Journal, months: ReturnType<typeof monthsOf>): SlicedWork<Statement> {
  let csv = ''
  let count = 0
  for (const { first, last } of months) {
    const rows = journal.listDays(first, last).filter(({ is_initial }) => !is_initial)
    const records = makeReadable(journal, rows).sort((a, b) => compareEntriesDesc(b, a))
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
