import { createHash } from 'node:crypto'
import { validateDate } from '@/ledger/calendar'
import { csvRows, isFilled, type CsvRow } from '@/base/csv'
import { Failure } from '@/base/failure'
import { inBatches, type SlicedWork } from '@/base/slices'
import { isOwnMoney } from '@/ledger/matching/own-money'
import { formatMinorUnits, toMinorUnits } from '@/ledger/money'
import { isTooLarge } from '../sync/record-rules'
import { findColumns, textsAt, type Columns } from './columns'
import { moneyReader, type Money } from './read-money'

const MOST_LINES = 5_000

const DAY = /^(\d{4})[-/.年]?(\d{1,2})[-/.月]?(\d{1,2})日?(?:$|[ T]+)/
const CLOCK = /^([01]?\d|2[0-3]):?([0-5]\d)(?::?([0-5]\d))?$/
const SUM = /^(?:合计|总计|小计|共计)/

/** An expense or an income, as a file tells of it. */
export interface Bill extends Money {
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
  const lines: CsvRow[] = []
  let columns: Columns | undefined
  let incomplete: Columns | undefined
  yield* inBatches(csvRows(text), (row) => {
    if (!isFilled(row)) return
    if (columns) lines.push(row)
    else {
      const found = findColumns(row)
      if (isHeader(found)) columns = found
      else if (found.date.length || found.amount.length) incomplete ??= found
    }
    if (lines.length > MOST_LINES) throw new Failure(`一次最多导入 ${MOST_LINES} 行，请拆分文件`)
  })
  if (!columns) throw new Failure(whatIsMissing(incomplete))
  const read = billReader(columns, lines, currency)
  const bills: Bill[] = []
  yield* inBatches(lines, (row) => {
    const bill = read(row)
    if (bill) bills.push(bill)
  })
  return { bills, leftOut: lines.length - bills.length }
}

const hasAmounts = ({ amount, income, expense }: Columns) =>
  [amount, income, expense].some(({ length }) => length)
const isHeader = (columns: Columns) => columns.date.length > 0 && hasAmounts(columns)

function whatIsMissing(found?: Columns): string {
  if (!found) return '没有找到表头：文件里要有日期和金额两列'
  return found.date.length ? '没有找到「金额」一列，也没有「收入」「支出」两列' : '没有找到「日期」一列'
}

function billReader(columns: Columns, lines: CsvRow[], currency: string) {
  const readMoney = moneyReader(columns, lines)
  const digest = createLineDigest()

  return (row: CsvRow): Bill | undefined => {
    const textsOf = (column: keyof Columns) => textsAt(columns[column], row)
    const textOf = (column: keyof Columns) => textsOf(column)[0] ?? ''

    const source_ref = digest(row)
    const money = readMoney(row)
    // What a voucher has paid in full costs nothing.
    if (!money || /^0+(\.0*)?$/.test(money.amount) || row.cells.some((cell) => SUM.test(cell.trim()))) {
      return undefined
    }
    const kind = textOf('kind')
    const notes = [...new Set(textsOf('notes'))].join(' ') || kind
    // A sign tells only where the money went, and not whether it was spent.
    const isTold = /^(?:收入|支出)$/.test(textOf('type'))
    if (!isTold && [kind, notes].some(isOwnMoney)) return undefined
    try {
      const amount_minor = toMinorUnits(money.amount, currency)
      const bill = {
        type: money.type,
        amount: formatMinorUnits(amount_minor, currency),
        amount_minor,
        ...readMoment(textOf('date'), textOf('time')),
        notes,
        category: textOf('category') || kind,
        // Of what came in, payment apps tell only the state: 已存入零钱.
        account: textOf('account').replace(/^已存入/, ''),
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

/** Spreadsheets write `2026/5/1 8:05` where an export had `2026-05-01 08:05:00`, and banks `20260501` with the time beside it. */
function readMoment(moment: string, beside: string) {
  const [written, year, month = '', day = ''] = DAY.exec(moment) ?? []
  if (!written) throw new Failure('日期无法识别')
  const trans_date = validateDate([year, month.padStart(2, '0'), day.padStart(2, '0')].join('-'))
  const [, hour, minute, second = '00'] = CLOCK.exec(moment.slice(written.length) || beside) ?? []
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
