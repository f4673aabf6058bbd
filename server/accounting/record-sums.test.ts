/*
 * Checks the database's grouped sums against a plain loop over the same records in memory. The
 * cases share one book of 200 records and only read it. Sums taken month by month are compared by
 * their total alone, since a group comes back once for each month it occurs in.
 */
import { expect, test } from 'vitest'
import type { TransactionRow } from '@/ledger/types'
import { openJournal } from '../journal/journal'
import { bookWith, type Line } from '../testing/book-with'
import { COUNTABLE, sumInTurns, sumRecords } from './record-sums'

const KINDS: Line[4][] = [
  {},
  { trans_time: '08:30' },
  { is_initial: 1 },
  { category_id: '', account_id: null },
  { type: 'TRANSFER', business_kind: 'TRANSFER_OUT' },
]
const LINES = Array.from({ length: 200 }, (_, index): Line => {
  // Month 10 is November, and 37 shares no factor with 90, so the days scatter over 2026-11-01 to
  // 2027-01-29: index 1 falls on 2026-12-08.
  const day = new Date(Date.UTC(2026, 10, 1 + ((index * 37) % 90))).toISOString().slice(0, 10)
  const amount = `${1 + ((index * 7919) % 900)}.05`
  return [day, ['餐饮', '交通', ''][index % 3]!, index % 4 ? amount : `+${amount}`, '', KINDS[index % 5]]
})
const { database, book } = bookWith('CNY', LINES)
const rows: TransactionRow[] = openJournal(database, book).listLive('transaction')

/**
 * Mirrors the parts that the query groups by, with an empty category told as null.
 */
const partsOf = (row: TransactionRow) => ({
  ...row,
  month: row.trans_date.slice(0, 7),
  day: row.trans_date,
  hour: row.trans_time?.slice(0, 2),
  category_id: row.category_id || null,
  creator_id: book.user_id,
})

test.each([
  { by: [] },
  { by: COUNTABLE },
  { by: ['month', ...COUNTABLE] },
  { by: ['type', 'category_id'], days: { first: '2026-11-15', last: '2027-01-02' } },
  { by: ['hour', 'creator_id'], type: 'EXPENSE' },
  { by: ['day'], type: 'EXPENSE', days: { first: '2026-12', last: '2026-12~' } },
  { by: ['category_id'], type: 'INCOME' },
] satisfies Omit<Parameters<typeof sumRecords>[1], 'book'>[])('%j adds up the records', async (question) => {
  const { by, days, type } = { days: undefined, type: undefined, ...question }
  const sums = new Map<string, bigint>()
  for (const row of rows.map(partsOf)) {
    if (type && (row.type !== type || row.is_initial)) continue
    // Days compare as text: '2026-12-31' lies between '2026-12' and '2026-12~' because '-' sorts
    // before '~'.
    if (days && (row.trans_date < days.first || row.trans_date > days.last)) continue
    const name = JSON.stringify(by.map((part) => row[part] ?? null))
    sums.set(name, (sums.get(name) ?? 0n) + BigInt(row.amount_minor!))
  }
  const told = sumRecords(database, { book: book.id, by, days, type })
  expect(new Map(told.map((sum) => [JSON.stringify(by.map((part) => sum[part])), sum.amount_minor]))).toEqual(
    sums,
  )
  const inTurns = await sumInTurns(database, { book: book.id, by, days, type })
  const total = (each: typeof told) => each.reduce((sum, { amount_minor }) => sum + amount_minor, 0n)
  expect(total(inTurns)).toBe(total(told))
})
