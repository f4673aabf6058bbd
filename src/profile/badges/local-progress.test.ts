/*
 * Runs evaluateLocalBadgeProgress over small invented ledgers and compares the counts of chosen
 * badges. Helpers build the rows, a table pairs each ledger with its expected counts, and a last
 * test holds the result against the badge catalogue.
 */
import { expect, test } from 'vitest'
import { finishNow } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import { BADGE_ROWS } from './badge-rows'
import { evaluateLocalBadgeProgress } from './local-progress'

/**
 * A plain expense without time, texts or creation date: by itself it moves only the streak and
 * volume badges, so each case shows the effect of the fields it adds.
 */
const row = (fields: Partial<TransactionRow> = {}): TransactionRow => ({
  id: '',
  book_id: 'book-1',
  type: 'EXPENSE',
  amount: 12,
  trans_date: '2026-03-01',
  ...fields,
})
const rowsOn = (...days: string[]) => days.map((trans_date) => row({ trans_date }))
/**
 * Both ends count: march(5, 11) gives seven days.
 */
const march = (from: number, to: number) =>
  rowsOn(
    ...Array.from({ length: to - from + 1 }, (_, day) => `2026-03-${String(from + day).padStart(2, '0')}`),
  )
const rowsAt = (...times: string[]) => times.map((trans_time) => row({ trans_time }))
/**
 * All rows fall on the same day unless the fields say otherwise, which is what the cases for a
 * busy day need.
 */
const times = (count: number, fields: Partial<TransactionRow> = {}) =>
  Array.from({ length: count }, () => row(fields))
const takeaway = { notes: '外卖', trans_time: '22:00' }

// Cases come in pairs around a limit where there is one: ten and eleven records, 21:59:59 and
// 22:00, 04:59 and 05:00. Only the badges named in a case are compared.
test.each<[string, TransactionRow[], Record<string, number>]>([
  ['no records', [], { s1: 0, v1: 0, food_100: 0, easter_busy: 0 }],
  ['three days, a gap, and seven days', [...march(1, 3), ...march(5, 11)], { s1: 7, s1500: 7, v100: 10 }],
  ['a run over New Year', rowsOn('2027-01-01', '2026-12-31'), { s3: 2 }],
  ['a run over the end of February', rowsOn('2026-02-28', '2026-03-01'), { s3: 2 }],
  ['a day that is none', rowsOn('gestern'), { s1: 0, v1: 1 }],
  ['ten records a day', times(10), { easter_busy: 0 }],
  ['eleven records a day', times(11), { easter_busy: 1 }],
  [
    'ten records and transfers',
    [...times(10), ...times(5, { type: 'TRANSFER' })],
    { easter_busy: 0, v1: 10 },
  ],
  ['a deleted record', times(1, { is_deleted: 1 }), { s1: 0, v1: 0 }],
  ['a weekend with hotpot', times(1, { notes: '周末火锅' }), { food_hotpot: 1, food_100: 1, food_coffee: 0 }],
  ['words in the other texts', [row({ category_name: '宠物' }), row({ tag: '猫粮' })], { life_pet: 2 }],
  ['words among the tags', times(1, { tags: ['宠物'] }), { life_pet: 0 }],
  ['two words at once', times(1, { notes: '早餐', category_name: '早饭' }), { food_breakfast: 1 }],
  ['takeaway at ten', times(1, takeaway), { food_midnight: 1, food_100: 1 }],
  [
    'takeaway just before',
    times(1, { ...takeaway, trans_time: '21:59:59' }),
    { food_midnight: 0, food_100: 1 },
  ],
  [
    'income with that note',
    times(1, { ...takeaway, type: 'INCOME' }),
    { food_midnight: 0, food_100: 0, v1: 1 },
  ],
  ['at 01:59', rowsAt('01:59'), { easter_night: 0 }],
  ['at 04:59', rowsAt('04:59'), { easter_night: 1, easter_morning: 0 }],
  ['at 05:00', rowsAt('05:00'), { easter_night: 0, easter_morning: 1 }],
  ['at 06:30:59', rowsAt('06:30:59'), { easter_morning: 1 }],
  ['at 06:31 and 5:10', rowsAt('06:31', '5:10'), { easter_morning: 0 }],
  ['88.80 as text', times(1, { amount: '88.80' }), { easter_lucky: 1 }],
  ['66.6 as a number', times(1, { amount: 66.6, type: 'INCOME' }), { easter_lucky: 1 }],
  ['88.88', times(1, { amount: '88.88' }), { easter_lucky: 0 }],
  [
    'written down a week later',
    [row({ trans_date: '2026-05-01', created_at: '2026-05-08T00:00:00Z' })],
    { easter_retro: 1 },
  ],
  [
    'a minute too early',
    [row({ trans_date: '2026-05-01', created_at: '2026-05-07T23:59:00Z' })],
    { easter_retro: 0 },
  ],
])('%s', (_, rows, counts) => {
  const progress = finishNow(evaluateLocalBadgeProgress(rows))
  // A badge that was never judged gives undefined here, so an expected 0 also proves that the
  // badge is in the result.
  expect(
    Object.fromEntries(Object.keys(counts).map((badge) => [badge, progress.get(badge)?.current])),
  ).toEqual(counts)
})

test('every badge for records that a device holds is judged', () => {
  // The other series are left out: they may hold badges that records on the device can't settle.
  const ids = BADGE_ROWS.flatMap(({ id, badges }) =>
    ['streak', 'volume', 'food', 'travel', 'lifestyle'].includes(id) ? badges.map(([badge]) => badge) : [],
  )
  // No rows are needed: a judged badge has an entry even when its count is 0.
  const progress = finishNow(evaluateLocalBadgeProgress([]))
  expect(ids.filter((id) => !progress.has(id))).toEqual([])
})
