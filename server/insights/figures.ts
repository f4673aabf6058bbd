import { sumExact } from '@/ledger/exact-amounts'
import { sumRecords, type RecordSum } from '../accounting/record-sums'
import type { Membership } from '../requests/membership'
import type { Days } from '../journal/months'
import type { Database } from '../database/database'

/** What was spent and earned in some days. */
export interface Figures {
  expense: bigint
  income: bigint
  /** Of the expenses, the largest first. */
  categories: RecordSum<'category_id'>[]
}

/** Nothing for days without any. */
export function readFigures(
  database: Database,
  { id: book }: Membership,
  { first, last }: Days,
): Figures | undefined {
  const days = { first, last }
  const categories = sumRecords(database, { book, days, type: 'EXPENSE', by: ['category_id'] })
  const [earned] = sumRecords(database, { book, days, type: 'INCOME', by: [] })
  if (!categories.length && !earned) return undefined
  return {
    expense: sumExact(categories.map(({ amount_minor }) => amount_minor)),
    income: earned?.amount_minor ?? 0n,
    categories: categories.sort((a, b) => Number(b.amount_minor - a.amount_minor)),
  }
}
