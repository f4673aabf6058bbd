/*
 * Holds the summary against the chart report: both read the same generated book over the same days
 * and must agree on the total and on the categories, order included.
 */
import { expect, test } from 'vitest'
import { shownAmount } from './amounts'
import { periodBetween } from '../analytics/period'
import { readReport } from '../analytics/report'
import { bookWith, type Line } from '../testing/book-with'
import { ALL } from './period'
import { sumUp } from './summary'

const NAMES = ['餐饮', '交通', '购物', '']

/** Two years, with amounts that no sum of decimals would hit. */
const LINES = Array.from({ length: 300 }, (_, index): Line => {
  // 37 and 730 share no factor, so the 300 lines fall on 300 different days, out of order. Index 1
  // lands on 2025-02-07 with the amount 719.11.
  const day = new Date(Date.UTC(2025, 0, 1 + ((index * 37) % 730))).toISOString().slice(0, 10)
  const amount = `${(index * 7919) % 900}.${String(10 + (index % 90))}`
  return [
    day,
    NAMES[index % 4]!,
    amount,
    '',
    index % 50 ? {} : { type: 'TRANSFER', business_kind: 'TRANSFER_OUT' },
  ]
})

test('an answer counts what the charts count, to the cent', async () => {
  const { database, book } = bookWith('CNY', LINES)
  // Both ends lie inside a month, so the first and last months count only in part.
  const [first, last] = ['2025-02-11', '2026-10-09']
  const { EXPENSE } = await sumUp(database, book, { first, last, name: '' })
  const chart = await readReport(database, book, 'EXPENSE', periodBetween(first, last), last)

  expect(shownAmount(EXPENSE.amount, 'CNY')).toBe(chart.total_amount)
  expect(EXPENSE.categories.map(({ name, amount }) => [name, shownAmount(amount, 'CNY')])).toEqual(
    chart.ranking.map(({ category_name, total_amount }) => [category_name, total_amount]),
  )
  // Every 50th line is a transfer, six of the 300, and transfers are not counted.
  expect((await sumUp(database, book, ALL)).EXPENSE.count).toBe(294)
})
