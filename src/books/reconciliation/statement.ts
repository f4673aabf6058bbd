import { formatCents, parseCents } from '@/ledger/cents'
import { isUnpaid } from '@/ledger/matching/unpaid'
import { columnsOf, findColumns, textAt, type Columns } from '@/ledger/statements/columns'
import { amountAt, moneyReader, type ReadMoney } from '@/ledger/statements/read-money'
import { readMoment } from '@/ledger/statements/read-moment'
import { allText, MOST_LINES, readTable } from '@/ledger/statements/read-table'
import { Failure, sentenceOf } from '@/base/failure'
import { inBatches, type SlicedWork } from '@/base/slices'

export type Delimiter = ',' | ';' | '\t'

export interface StatementTable {
  /** What the bank has written about the file. */
  above: string
  /** The cells exactly as they stand in the file. The first row names the columns. */
  rows: string[][]
}

/** In which column what stands, from 0; -1 where none was chosen. */
export interface ColumnMapping {
  date: number
  amount: number
  /** Without it the sign of the amount tells. Where what came in has a column of its own, it is that one. */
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
const DELIMITERS: string[] = [',', ';', '\t'] satisfies Delimiter[]

export function* parseStatementCsv(text: string, delimiter: Delimiter = ','): SlicedWork<StatementTable> {
  if (text.length > LARGEST_FILE) throw new Failure('文件超过 5 MiB')
  if (!DELIMITERS.includes(delimiter)) throw new Failure('不支持的分隔符')
  const file = yield* readTable(text, `一次最多核对 ${MOST_LINES} 行，请拆分文件`, delimiter)
  // Where we know none of the names, the first row has them.
  const table = file.header ? [file.header, ...file.lines] : file.above
  if (table.length < 2) throw new Failure('文件需包含表头与至少一行流水')
  return { above: file.header ? allText(file.above) : '', rows: table.map(({ cells }) => cells) }
}

/** Some banks write a title above the names, so that the first row is shorter than the others. */
export const columnName = ({ rows: [names] }: StatementTable, column: number) =>
  names?.[column]?.trim() || `第${column + 1}列`

const first = ([column = -1]: number[]) => column
const at = (column: number) => (column < 0 ? [] : [column])

/** The columns as their names tell. The person may choose others. */
export function proposeColumns({ rows: [names = [], ...lines] }: StatementTable): ColumnMapping {
  const { date, amount, type, expense, income, notes, kind, reference } = columnsOf(names, lines)
  const isDivided = !amount.length || (!type.length && income.length > 0)
  const [paid, direction] = isDivided ? [expense, income] : [amount, type]
  return {
    date: first(date),
    amount: first(paid),
    direction: first(direction),
    merchant: first([...notes, ...kind]),
    reference: first(reference),
  }
}

/** Reads every row under the header. One that can't be read says why, and holds up none of the others. */
export function* buildStatementRows(
  table: StatementTable,
  columns: ColumnMapping,
): SlicedWork<StatementRow[]> {
  if (columns.date < 0 || columns.amount < 0) throw new Failure('请明确选择日期和金额列')
  const [names = [], ...lines] = table.rows
  const chosen = placesOf(names, columns)
  // A plain amount without a sign came in.
  const readMoney: ReadMoney =
    moneyReader(chosen, lines, table.above) ??
    ((cells) => ({ type: 'INCOME', amount: amountAt(chosen.amount, cells) }))
  const read = rowReader(columns, chosen, readMoney)
  const rows: StatementRow[] = []
  const seen = new Set<string>()
  yield* inBatches(lines, (cells) => {
    const row = read(cells, rows.length + 2)
    rows.push(row)
    if (row.rejected) return
    const identity = identityOf(row)
    row.duplicate = seen.has(identity)
    seen.add(identity)
  })
  return rows
}

function placesOf(names: string[], { date, amount, direction }: ColumnMapping): Columns {
  const found = findColumns(names)
  const [paid, told] = [at(amount), at(direction)]
  const isDivided = found.income.includes(direction) || found.expense.includes(amount)
  const divided = { amount: [], type: [], expense: paid, income: told }
  const whole = { amount: paid, type: told, expense: [], income: [] }
  return { ...found, date: at(date), ...(isDivided ? divided : whole) }
}

function rowReader(columns: ColumnMapping, { type, state }: Columns, readMoney: ReadMoney) {
  return (cells: string[], line: number): StatementRow => {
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
      row.date = readDate(cellOf('date'))
      const money = readMoney(cells)
      if (!money && isUnpaid(textAt(state, cells))) throw new Failure('这笔交易没有付款')
      if (!money && type.length) throw new Failure('收支列只接受收入/支出或INCOME/EXPENSE')
      const cents = money ? parseCents(money.amount) : 0n
      if (!money || !cents) throw new Failure('零金额不参与核对')
      row.type = money.type
      row.amount = formatCents(cents)
    } catch (error) {
      row.rejected = sentenceOf(error, '无效记录')
    }
    return row
  }
}

function readDate(text: string): string {
  try {
    return readMoment(text).trans_date
  } catch (cause) {
    throw new Failure('日期应为真实 YYYY-MM-DD', { cause })
  }
}

const identityOf = ({ reference, date, type, amount, merchant }: StatementRow) =>
  reference ? `ref:${reference}` : [date, type, amount, merchant].join('|')
