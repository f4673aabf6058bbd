import { validateDate } from '@/ledger/calendar'
import { formatCents, parseCents } from '@/ledger/cents'
import { DIRECTIONS } from '@/ledger/directions'
import { csvRows, isFilled } from '@/base/csv'
import { Failure, sentenceOf } from '@/base/failure'
import { inBatches, type SlicedWork } from '@/base/slices'

export type Delimiter = ',' | ';' | '\t'

/** The cells exactly as they stand in the file. The first row names the columns. */
export type StatementTable = string[][]

/** In which column what stands, from 0; -1 where none was chosen. */
export interface ColumnMapping {
  date: number
  amount: number
  /** Without it the sign of the amount tells. */
  direction: number
  merchant: number
  /** The bank's serial number. */
  reference: number
}

export interface StatementRow {
  id: string
  /** Counted without blank rows; the header is 1. */
  line: number
  date: string
  /** Without a sign, with two decimals. */
  amount: string
  type: 'INCOME' | 'EXPENSE'
  merchant: string
  reference: string
  /** An earlier row of the file looks like the same payment. */
  duplicate: boolean
  /** Why the row could not be read. What came before the fault was. */
  rejected?: string
}

export const LARGEST_FILE = 5 * 1024 * 1024
const MOST_ROWS = 5000
const DELIMITERS: string[] = [',', ';', '\t'] satisfies Delimiter[]

export function* parseStatementCsv(text: string, delimiter: Delimiter = ','): SlicedWork<StatementTable> {
  if (text.length > LARGEST_FILE) throw new Failure('文件超过 5 MiB')
  if (!DELIMITERS.includes(delimiter)) throw new Failure('不支持的分隔符')
  const table: StatementTable = []
  yield* inBatches(csvRows(text, delimiter), (row) => {
    if (isFilled(row)) table.push(row.cells)
  })
  if (table.length > MOST_ROWS + 1) throw new Failure('一次最多核对 5000 行，请拆分文件')
  if (table.length < 2) throw new Failure('文件需包含表头与至少一行流水')
  return table
}

/** Some banks write a title above the names, so that the first row is shorter than the others. */
export const columnName = ([names]: StatementTable, column: number) =>
  names?.[column]?.trim() || `第${column + 1}列`

/** Reads every row under the header. One that can't be read says why, and holds up none of the others. */
export function* buildStatementRows(
  table: StatementTable,
  columns: ColumnMapping,
): SlicedWork<StatementRow[]> {
  if (columns.date < 0 || columns.amount < 0) throw new Failure('请明确选择日期和金额列')
  const rows: StatementRow[] = []
  const seen = new Set<string>()
  yield* inBatches(table.slice(1), (cells) => {
    const row = readRow(cells, rows.length + 2, columns)
    rows.push(row)
    if (row.rejected) return
    const identity = identityOf(row)
    row.duplicate = seen.has(identity)
    seen.add(identity)
  })
  return rows
}

/** `2026/05/01` is as good as `2026-05-01`. */
export function parseStatementDate(text: string): string {
  try {
    return validateDate(text.trim().replaceAll('/', '-'))
  } catch (cause) {
    throw new Failure('日期应为真实 YYYY-MM-DD', { cause })
  }
}

function readRow(cells: string[], line: number, columns: ColumnMapping): StatementRow {
  const cellOf = (name: keyof ColumnMapping) => (cells[columns[name]] ?? '').trim()
  const row: StatementRow = {
    id: `row-${line}`,
    line,
    date: '',
    amount: '0.00',
    type: 'EXPENSE',
    merchant: cellOf('merchant'),
    reference: cellOf('reference'),
    duplicate: false,
  }
  try {
    row.date = parseStatementDate(cellOf('date'))
    const cents = parseCents(cellOf('amount'), true)
    if (!cents) throw new Failure('零金额不参与核对')
    const isIncome = cents > 0n
    row.type = columns.direction < 0 ? (isIncome ? 'INCOME' : 'EXPENSE') : readDirection(cellOf('direction'))
    row.amount = formatCents(isIncome ? cents : -cents)
  } catch (error) {
    row.rejected = sentenceOf(error, '无效记录')
  }
  return row
}

function readDirection(word: string): StatementRow['type'] {
  const type = DIRECTIONS.get(word)
  if (!type) throw new Failure('收支列只接受收入/支出或INCOME/EXPENSE')
  return type
}

const identityOf = ({ reference, date, type, amount, merchant }: StatementRow) =>
  reference ? `ref:${reference}` : [date, type, amount, merchant].join('|')
