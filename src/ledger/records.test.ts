/*
 * Checks the stored form of a record, the reasons for refusing one, the sort order, the search
 * totals and the notations for deletion. Most cases spread one valid expense and change a few
 * fields, so a failure points at those fields.
 */
import { expect, test } from 'vitest'
import { compareEntriesDesc, isDeletedRow, normalizeTransaction, searchStats } from './records'
import type { TransactionRow } from './types'

const lunch: TransactionRow = {
  id: 'r1',
  book_id: 'b1',
  type: 'EXPENSE',
  amount: 12.5,
  trans_date: '2024-05-06',
}

test('a record gets its one form', () => {
  const row = { ...lunch, trans_time: '', tags: ['#午饭', '午饭', '同事'], notes: '面', related_ids: ['r1'] }
  // The hash sign goes before duplicates are dropped, and the first tag left becomes the single
  // tag; 12.5 in CNY becomes 1250 minor units.
  expect(normalizeTransaction(row)).toEqual({
    ...row,
    currency: 'CNY',
    amount: '12.50',
    amount_minor: 1250,
    tags: ['午饭', '同事'],
    tag: '午饭',
  })
  // JPY has no decimals, so 7 is also 7 minor units.
  expect(normalizeTransaction({ ...lunch, amount: '7', currency: 'JPY', tag: '午饭' })).toMatchObject({
    amount: '7',
    amount_minor: 7,
    tags: ['午饭'],
  })
})

// Each case spoils one field. The text "1250" is refused although its digits are right, since the
// comparison is strict.
test.each([
  [{ type: 'LOAN' }, '流水类型无效'],
  [{ amount_minor: 1200 }, '金额与最小货币单位不一致'],
  [{ amount_minor: '1250' }, '金额与最小货币单位不一致'],
  [{ amount: 0 }, '金额必须大于零且在安全范围内'],
  [{ trans_date: '2023-02-29' }, '请选择真实的日历日期'],
  [{ trans_time: '24:00' }, '流水时间无效'],
  [{ trans_time: '8:00' }, '流水时间无效'],
  [{ tags: [''] }, '标签需为 1–50 个字符，不能包含控制字符'],
])('a record with %j is refused: %s', (fault, message) => {
  expect(() => normalizeTransaction({ ...lunch, ...fault } as TransactionRow)).toThrow(message)
})

test('the newest record comes first', () => {
  // Written in the expected order. "12:30" counts as 12:30:00, so r3 precedes r2 by id alone; r9
  // comes later because it was created earlier, and the row without a time is last.
  const rows = [
    { trans_date: '2024-05-07' },
    { trans_time: '12:30:05' },
    { trans_time: '12:30', created_at: '2024-05-06T05:00:00Z', id: 'r3' },
    { trans_time: '12:30:00', created_at: '2024-05-06T05:00:00Z', id: 'r2' },
    { trans_time: '12:30:00', created_at: '2024-05-06T04:00:00Z', id: 'r9' },
    {},
  ].map((fields) => ({ ...lunch, ...fields }))
  // Missing rows become null because sort moves undefined to the end without calling the
  // comparator.
  const sorted = [undefined, ...[...rows].reverse()].map((row) => row ?? null).sort(compareEntriesDesc)
  expect(sorted).toEqual([...rows, null])
})

test('search totals count transfers but do not add them', () => {
  // The income row has no amount_minor, so its total must come from the amount "100".
  const rows: TransactionRow[] = [
    { ...lunch, amount_minor: 1250 },
    { ...lunch, type: 'INCOME', amount: '100' },
    { ...lunch, type: 'TRANSFER' },
  ]
  expect(searchStats(rows, 'CNY')).toEqual({
    total_count: 3,
    expense_count: 1,
    income_count: 1,
    total_expense: '12.50',
    total_income: '100.00',
  })
  // A row in another currency stops the count instead of being left out.
  expect(() => searchStats([{ ...lunch, currency: 'USD' }], 'CNY')).toThrow(
    '账本币种不一致，无法合计搜索结果',
  )
})

test('a row is deleted in three notations', () => {
  expect([true, 1, '1'].every((is_deleted) => isDeletedRow({ is_deleted }))).toBe(true)
  expect([false, 0, '0', null, undefined].some((is_deleted) => isDeletedRow({ is_deleted }))).toBe(false)
})
