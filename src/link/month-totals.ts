/*
 * Keeps running sums of income and expense for each month and brings them up to date with the row
 * changes since the last call. Each counted record leaves its share behind, so that a changed or
 * deleted one can be subtracted exactly before its new state is added. Cursor, shares and months
 * belong together: a reset empties both maps before the rows that come with it are added.
 */
import { toTenThousandths } from '@/ledger/money'
import type { TransactionRow } from '@/ledger/types'
import { readRowChanges, type RowChangeCursor } from '@/storage/views'

/** In ten-thousandths of the main unit. */
export interface MonthTotal {
  income: bigint
  expense: bigint
}

interface Share extends MonthTotal {
  month: string
}

const MONTH = /^\d{4}-(0[1-9]|1[0-2])/

let cursor: RowChangeCursor | undefined
const shares = new Map<string, Share>()
const months = new Map<string, MonthTotal & { records: number }>()

/** Income and expense of each month of the active book. One more record costs one step, however large the book. */
export function monthTotals(): ReadonlyMap<string, MonthTotal> {
  const changes = readRowChanges(cursor)
  cursor = changes.cursor
  if (changes.reset) {
    shares.clear()
    months.clear()
  }
  for (const id of changes.deleted) takeOut(id)
  for (const row of changes.rows) {
    takeOut(row.id)
    putIn(row)
  }
  return months
}

function putIn(row: TransactionRow) {
  const month = MONTH.exec(row.trans_date)?.[0]
  if (!month) return
  const amount = toTenThousandths(row)
  const income = row.type === 'INCOME' ? amount : 0n
  const expense = row.type === 'EXPENSE' ? amount : 0n
  shares.set(row.id, { month, income, expense })

  const total = months.get(month) ?? { income: 0n, expense: 0n, records: 0 }
  total.income += income
  total.expense += expense
  total.records += 1
  months.set(month, total)
}

function takeOut(id: string) {
  const share = shares.get(id)
  if (!share) return
  shares.delete(id)

  const total = months.get(share.month)!
  total.income -= share.income
  total.expense -= share.expense
  total.records -= 1
  // The count decides, not the sums: a month whose records are neither income nor expense has sums
  // of zero and still stays.
  if (!total.records) months.delete(share.month)
}
