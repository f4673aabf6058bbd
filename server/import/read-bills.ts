import { createHash } from 'node:crypto'
import type { CsvRow } from '@/base/csv'
import { Failure } from '@/base/failure'
import { inBatches, type SlicedWork } from '@/base/slices'
import { isOwnMoney } from '@/ledger/matching/own-money'
import { formatMinorUnits, toMinorUnits } from '@/ledger/money'
import { LONGEST_NOTES } from '@/ledger/records'
import {
  columnsOf,
  findColumns,
  hasAmounts,
  textAt,
  textsAt,
  type Columns,
} from '@/ledger/statements/columns'
import { billedCurrency } from '@/ledger/statements/billed-currency'
import { moneyReader, type Money } from '@/ledger/statements/read-money'
import { readMoment } from '@/ledger/statements/read-moment'
import { allText, MOST_LINES, readTable } from '@/ledger/statements/read-table'
import { accountAbove, accountIn, appBalanceIn } from './name-account'

/** An expense or an income, as a file tells of it. */
export interface Bill extends Money {
  amount_minor: number
  trans_date: string
  trans_time?: string
  notes: string
  /** As the file names them. */
  category: string
  account: string
  /** The balance of the payment app that it went through, whoever paid in the end. */
  app: string
  /** Is the same whenever the same line comes in. */
  source_ref: string
  /** Where it stands in the file. */
  line: number
  /** It stays with its owner. It is not booked, but a transfer of the book may be the same. */
  isOwn: boolean
}

interface BillsOfFile {
  bills: Bill[]
  /** How many lines move money neither in nor out, and how many are in another currency than the book. */
  leftOut: number
  foreign: number
}

/** Reads all bills of a file, or refuses it. */
export function* readBills(text: string, currency: string): SlicedWork<BillsOfFile> {
  const { above, header, lines } = yield* readTable(text, `一次最多导入 ${MOST_LINES} 行，请拆分文件`)
  if (!header) throw new Failure(whatIsMissing(above))
  const columns = columnsOf(
    header.cells,
    lines.map(({ cells }) => cells),
  )
  const own = lines.filter(({ cells }) => (billedCurrency(columns, cells) ?? currency) === currency)
  const read = billReader(columns, own, allText(above), currency)
  const bills: Bill[] = []
  yield* inBatches(own, (row) => {
    const bill = read(row)
    if (bill) bills.push(bill)
  })
  return {
    bills,
    leftOut: own.length - bills.filter(({ isOwn }) => !isOwn).length,
    foreign: lines.length - own.length,
  }
}

function whatIsMissing(rows: CsvRow[]): string {
  const found = rows.map(({ cells }) => findColumns(cells)).find((row) => row.date.length || hasAmounts(row))
  if (!found) return '没有找到表头：文件里要有日期和金额两列'
  return found.date.length ? '没有找到「金额」一列，也没有「收入」「支出」两列' : '没有找到「日期」一列'
}

/** Whom the file of a bank is about. A name that is hidden in part could be somebody else's as well. */
const OWNER = /(?:户\s*名称?|姓\s*名)[\s:：]*([^\s:：*]{1,40})(?![^\s:：])/

const SUM = /^(?:人民币|本[日月页期年]|收入|支出)*(?:合计|总计|小计|共计)[:：]?$/
/** What was booked on a day is a payment, whatever its notes say. */
const SUM_WITHOUT_DAY = /合计|总计|小计|共计|累计|总额|[上本]期|期[初末]|承前页|过次页/

function billReader(columns: Columns, lines: CsvRow[], above: string, currency: string) {
  const cellsOfAll = lines.map(({ cells }) => cells)
  const readMoney = moneyReader(columns, cellsOfAll, above)
  if (!readMoney) throw new Failure('没有找到「收支类型」一列，金额也没有正负号，分不清收入和支出')
  const digest = createLineDigest()
  const ofFile = accountAbove(above, columns)
  const owner = OWNER.exec(above)?.[1]
  // Whoever has named an account as well has told an expense from a transfer. Banks tell only where the money went.
  const isTold = columns.ownType.length > 0 && columns.account.length > 0

  return (row: CsvRow): Bill | undefined => {
    const { cells } = row
    const textOf = (column: keyof Columns) => textAt(columns[column], cells)
    const source_ref = digest(cells)
    const money = readMoney(cells)
    // What a voucher has paid in full costs nothing.
    if (!money || /^0*(\.0*)?$/.test(money.amount) || isSum(cells, textOf('date'))) return undefined
    const kind = textOf('kind')
    const notes = [...new Set(textsAt(columns.notes, cells))].join(' ') || kind
    try {
      const amount_minor = toMinorUnits(money.amount, currency)
      if (Math.max(kind.length, notes.length) > LONGEST_NOTES) throw new Failure('内容过大')
      // Banks write the owner's name also beside wages, fees and what pays off a loan.
      const isToOwner =
        owner && /[转汇]/.test(kind) && !/[费息]/.test(kind) && textOf('party').split(/[\s/]/).includes(owner)
      return {
        type: money.type,
        amount: formatMinorUnits(amount_minor, currency),
        amount_minor,
        ...readMoment(textOf('date'), textOf('time')),
        notes,
        category: textOf('category') || kind,
        account: accountIn(columns, cells, ofFile),
        app: appBalanceIn([ofFile, kind, notes].join(' ')),
        source_ref,
        line: row.number,
        isOwn: !isTold && (isToOwner || [kind, notes].some(isOwnMoney)),
      }
    } catch (error) {
      if (!(error instanceof Failure)) throw error
      throw new Failure(`第 ${row.number} 行：${error.message}。没有导入任何账单。`)
    }
  }
}

const isSum = (cells: string[], day: string) =>
  cells.some((cell) => SUM.test(cell.trim()) || (!/^\d{4}/.test(day) && SUM_WITHOUT_DAY.test(cell)))

/** Equal lines of a file are told apart by how many came before. */
function createLineDigest() {
  const seen = new Map<string, number>()
  return (cells: string[]) => {
    const digest = createHash('sha256').update(JSON.stringify(cells)).digest('hex')
    const before = seen.get(digest) ?? 0
    seen.set(digest, before + 1)
    return `csv:${digest}:${before}`
  }
}
