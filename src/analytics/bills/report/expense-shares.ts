import { percentOf } from '@/ledger/exact-amounts'
import { tenThousandthsToNumber, toTenThousandths } from '@/ledger/money'
import type { TransactionRow } from '@/ledger/types'

export interface ExpenseCategoryShare {
  name: string
  amount: number
  /** Of all expenses of the period, which may include some that this device has no record of. */
  percent: number
}

export interface CategoryChange {
  name: string
  /** Above zero where more was spent than in the period before. */
  delta: number
}

const MOST_CHANGES = 3

export const isExpense = ({ type }: TransactionRow) => type === 'EXPENSE'

/** What was spent on each category, the most first. */
export function shareExpenses(records: TransactionRow[], totalExpense: number): ExpenseCategoryShare[] {
  const total = toTenThousandths({ amount: totalExpense })
  return [...sumByCategory(records)]
    .map(([name, sum]) => ({ name, amount: tenThousandthsToNumber(sum), percent: percentOf(sum, total) }))
    .sort((one, other) => other.amount - one.amount)
}

/** The categories whose expenses differ most from those of the period before. */
export function compareExpenses(
  shares: ExpenseCategoryShare[],
  formerShares: ExpenseCategoryShare[],
): CategoryChange[] {
  const names = new Set([...shares, ...formerShares].map(({ name }) => name))
  return [...names]
    .map((name) => {
      const change = spentOn(name, shares) - spentOn(name, formerShares)
      return { name, delta: tenThousandthsToNumber(change) }
    })
    .filter(({ delta }) => Math.abs(delta) > 1)
    .sort((one, other) => Math.abs(other.delta) - Math.abs(one.delta))
    .slice(0, MOST_CHANGES)
}

/** The largest single expenses. */
export const largestExpenses = (records: TransactionRow[], count: number) =>
  records
    .filter(isExpense)
    .sort((one, other) => Number(toTenThousandths(other) - toTenThousandths(one)))
    .slice(0, count)

function sumByCategory(records: TransactionRow[]) {
  const sums = new Map<string, bigint>()
  for (const record of records.filter(isExpense)) {
    const name = record.category_name || '其他'
    sums.set(name, (sums.get(name) ?? 0n) + toTenThousandths(record))
  }
  return sums
}

const spentOn = (name: string, shares: ExpenseCategoryShare[]) =>
  toTenThousandths({ amount: shares.find((share) => share.name === name)?.amount ?? 0 })
