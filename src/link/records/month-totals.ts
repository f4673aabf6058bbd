import { toTenThousandths } from '@/ledger/money'
import type { SlicedWork } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import { listBookMonths } from '@/storage/views'

/** In ten-thousandths of the main unit. */
export interface MonthTotal {
  income: bigint
  expense: bigint
  records: number
}

const MONTH = /^\d{4}-(0[1-9]|1[0-2])$/

const known = new Map<string, MonthTotal & { revision: number }>()

/** The months of the active book that hold records, newest first. */
export const listMonthsWithRecords = () =>
  listBookMonths()
    .filter(({ month, rows: [first] }) => first && MONTH.test(month))
    .map(({ month }) => month)

/**
 * Income and expense of each month of the active book, newest first. Only months that have changed are added up anew: at
 * first that is the whole book, so it may pause after each.
 */
export function* monthTotals(): SlicedWork<[month: string, MonthTotal][]> {
  const totals: [string, MonthTotal][] = []
  for (const { month, revision, rows } of listBookMonths()) {
    if (!MONTH.test(month)) continue
    let total = known.get(month)
    if (total?.revision !== revision) {
      known.set(month, (total = { revision, ...addUp(rows) }))
      yield
    }
    if (total.records) totals.push([month, total])
  }
  return totals
}

function addUp(rows: Iterable<TransactionRow>): MonthTotal {
  const total = { income: 0n, expense: 0n, records: 0 }
  for (const row of rows) {
    total.records += 1
    if (row.type === 'INCOME') total.income += toTenThousandths(row)
    else if (row.type === 'EXPENSE') total.expense += toTenThousandths(row)
  }
  return total
}
