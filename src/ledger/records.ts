import { validateDate } from './calendar'
import { Failure } from '@/base/failure'
import { formatMinorTotal, formatMinorUnits, toMinorUnits } from './money'
import { mergeTagPatch } from './tags'
import type { TransactionRow } from './types'

const ENTRY_TYPES: unknown[] = ['EXPENSE', 'INCOME', 'TRANSFER']
const TIME_OF_DAY = /^(?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d)?$/

/** More than anybody writes, and little enough that a thousand changes of one record fill no disk. */
export const LONGEST_NOTES = 4_000

/** Brings a new or changed record into the one form in which it is stored, sent and compared, or refuses it. */
export function normalizeTransaction<Row extends TransactionRow>(row: Row): Row {
  const currency = row.currency ?? 'CNY'
  if (!ENTRY_TYPES.includes(row.type)) throw new Failure('流水类型无效')
  const minor = toMinorUnits(row.amount, currency)
  if ((row.amount_minor ?? minor) !== minor) throw new Failure('金额与最小货币单位不一致')
  validateDate(row.trans_date)
  if (row.trans_time && !TIME_OF_DAY.test(row.trans_time)) throw new Failure('流水时间无效')
  return {
    ...row,
    ...mergeTagPatch(row),
    currency,
    amount: formatMinorUnits(minor, currency),
    amount_minor: minor,
  }
}

export function isDeletedRow(row: { is_deleted?: unknown }): boolean {
  const { is_deleted } = row
  return is_deleted === true || is_deleted === 1 || is_deleted === '1'
}

/** The order of every list of records: newest first, missing records last. */
export function compareEntriesDesc(a?: TransactionRow | null, b?: TransactionRow | null): number {
  if (!a || !b) return Number(!a) - Number(!b)
  return descending(a.trans_date, b.trans_date) || compareWithinDay(a, b)
}

/** The same for records of one day. */
export function compareWithinDay(a: TransactionRow, b: TransactionRow): number {
  const left = timeOf(a)
  const right = timeOf(b)
  if (left < right) return 1
  return left === right ? descending(a.created_at, b.created_at) || descending(a.id, b.id) : -1
}

export interface SearchStats {
  total_count: number
  expense_count: number
  income_count: number
  total_expense: string
  total_income: string
}

export function searchStats(rows: Iterable<TransactionRow>, currency: string): SearchStats {
  const counter = countSearchStats(currency)
  for (const row of rows) counter.add(row)
  return counter.stats()
}

/** Takes the rows one by one, for a list so long that counting it must pause. */
export function countSearchStats(currency: string) {
  const expense = { count: 0, total: 0n }
  const income = { count: 0, total: 0n }
  let total_count = 0

  function add(row: TransactionRow) {
    total_count += 1
    if (row.type === 'TRANSFER') return
    if (row.currency && row.currency !== currency) throw new Failure('账本币种不一致，无法合计搜索结果')
    const side = row.type === 'EXPENSE' ? expense : income
    side.count += 1
    side.total += BigInt(minorUnitsOf(row, currency))
  }

  const stats = (): SearchStats => ({
    total_count,
    expense_count: expense.count,
    income_count: income.count,
    total_expense: formatMinorTotal(expense.total, currency),
    total_income: formatMinorTotal(income.total, currency),
  })

  return { add, stats }
}

function minorUnitsOf(row: TransactionRow, currency: string): number {
  return Number.isSafeInteger(row.amount_minor) ? row.amount_minor! : toMinorUnits(row.amount, currency)
}

function timeOf({ trans_time }: TransactionRow): string {
  const time = trans_time ?? ''
  return time.length === 5 ? `${time}:00` : time
}

function descending(a?: string | null, b?: string | null): number {
  const left = a ?? ''
  const right = b ?? ''
  if (left < right) return 1
  return left === right ? 0 : -1
}
