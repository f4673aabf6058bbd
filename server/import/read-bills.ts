import { createHash } from 'node:crypto'
import { validateDate } from '@/ledger/calendar'
import { csvRows, fromSpreadsheetText, isFilled, type CsvRow } from '@/base/csv'
import { Failure } from '@/base/failure'
import { inBatches, type SlicedWork } from '@/base/slices'
import { formatMinorUnits, toMinorUnits } from '@/ledger/money'
import { isTooLarge } from '../sync/record-rules'

const MOST_LINES = 5_000

/** What the columns are called: in our own exports, then in those of payment apps. */
const COLUMNS = {
  date: ['日期', '交易时间'],
  type: ['收支类型', '收/支'],
  category: ['分类'],
  amount: ['金额', '金额(元)'],
  account: ['账户', '支付方式', '收/付款方式'],
  notes: ['交易对方', '商品', '商品说明', '备注'],
}

const TYPES = new Map<string, Bill['type']>([
  ['收入', 'INCOME'],
  ['支出', 'EXPENSE'],
])

const MOMENT = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})(?:[ T]+([01]?\d|2[0-3]):([0-5]\d)(?::([0-5]\d))?)?$/

type Column = keyof typeof COLUMNS

/** An expense or an income, as a file tells of it. */
export interface Bill {
  type: 'INCOME' | 'EXPENSE'
  amount: string
  amount_minor: number
  trans_date: string
  trans_time?: string
  notes: string
  /** As the file names them. */
  category: string
  account: string
  /** Is the same whenever the same line comes in. */
  source_ref: string
}

/** Reads all bills of a file, or refuses it. What moves money neither in nor out is only counted. */
export function* readBills(text: string, currency: string): SlicedWork<{ bills: Bill[]; leftOut: number }> {
  const bills: Bill[] = []
  let lines = 0
  let read: ReturnType<typeof billReader> | undefined
  yield* inBatches(csvRows(text), (row) => {
    if (!isFilled(row)) return
    if (!read) {
      if (isHeader(row)) read = billReader(row, currency)
      return
    }
    lines += 1
    if (lines > MOST_LINES) throw new Failure(`一次最多导入 ${MOST_LINES} 行，请拆分文件`)
    const bill = read(row)
    if (bill) bills.push(bill)
  })
  if (!read) throw new Failure('没有找到表头：文件里要有日期和金额两列')
  return { bills, leftOut: lines - bills.length }
}

const isHeader = (row: CsvRow) => cellsUnder('date', row).length > 0 && cellsUnder('amount', row).length > 0

function billReader(header: CsvRow, currency: string) {
  const places = Object.fromEntries(
    Object.keys(COLUMNS).map((column) => [column, cellsUnder(column as Column, header)]),
  ) as Record<Column, number[]>
  if (!places.type.length) throw new Failure('没有找到「收支类型」一列，分不清收入和支出')
  const digest = createLineDigest()

  return (row: CsvRow): Bill | undefined => {
    // Payment apps write a slash where there is nothing to say.
    const textsOf = (column: Column) =>
      places[column]
        .map((place) => row.cells[place]?.trim() ?? '')
        .filter((text) => text && text !== '/')
        .map(fromSpreadsheetText)
    const textOf = (column: Column) => textsOf(column)[0] ?? ''

    const source_ref = digest(row)
    const type = TYPES.get(textOf('type'))
    const amount = plainAmount(textOf('amount'))
    // What a voucher has paid in full costs nothing.
    if (!type || /^0+(\.0*)?$/.test(amount)) return undefined
    try {
      const amount_minor = toMinorUnits(amount, currency)
      const bill = {
        type,
        amount: formatMinorUnits(amount_minor, currency),
        amount_minor,
        ...readMoment(textOf('date')),
        notes: textsOf('notes').join(' '),
        category: textOf('category'),
        account: textOf('account'),
        source_ref,
      }
      if (isTooLarge(bill)) throw new Failure('内容过大')
      return bill
    } catch (error) {
      if (!(error instanceof Failure)) throw error
      throw new Failure(`第 ${row.number} 行：${error.message}。没有导入任何账单。`)
    }
  }
}

/** Where the cells of a header stand that bear one of the column's names, in the order of these names. */
function cellsUnder(column: Column, { cells }: CsvRow): number[] {
  const titles = cells.map((cell) => cell.normalize('NFKC').trim())
  return COLUMNS[column].map((name) => titles.indexOf(name)).filter((place) => place >= 0)
}

/** The type tells the direction, so a sign before the amount has nothing to add. */
const plainAmount = (text: string) =>
  text
    .normalize('NFKC')
    .replace('¥', '')
    .replace(/,(?=\d{3}(?!\d))/g, '')
    .trim()
    .replace(/^-/, '')

/** Spreadsheets write `2026/5/1 8:05` where an export had `2026-05-01 08:05:00`. */
function readMoment(text: string) {
  const [, year, month = '', day = '', hour, minute, second = '00'] = MOMENT.exec(text) ?? []
  if (!year) throw new Failure('日期无法识别')
  const trans_date = validateDate([year, month.padStart(2, '0'), day.padStart(2, '0')].join('-'))
  return hour ? { trans_date, trans_time: [hour.padStart(2, '0'), minute, second].join(':') } : { trans_date }
}

/** Equal lines of a file are told apart by how many came before. */
function createLineDigest() {
  const seen = new Map<string, number>()
  return ({ cells }: CsvRow) => {
    const digest = createHash('sha256').update(JSON.stringify(cells)).digest('hex')
    const before = seen.get(digest) ?? 0
    seen.set(digest, before + 1)
    return `csv:${digest}:${before}`
  }
}
