/*
 * Exercises RecordIndexMap with tiny rows: lookup by book and month, upkeep of both as rows move
 * or go, and the journal of changes. Ids are joined into one string, so a comparison covers order
 * as well as membership.
 */
import { expect, test } from 'vitest'
import { RecordIndexMap } from './record-index'
import type { TransactionRow } from './types'

const row = (id: string, trans_date = '2024-05-06', book_id = 'b1') =>
  ({ id, book_id, trans_date }) as TransactionRow

const idsOf = (index: RecordIndexMap, month?: string) =>
  [...index.forBook('b1', month)].map(({ id }) => id).join(' ')

test('finds the rows of a book, and those of a month newest first', () => {
  const index = new RecordIndexMap([
    ['1', row('1')],
    ['2', row('2', '2024-04-30')],
    ['3', row('3', '2024-05-01')],
    ['4', row('4', '2024-05-01', 'b2')],
  ])
  // "2024-5" is not in the form YYYY-MM, so the whole book comes back in the order of insertion;
  // "2020-01" is well formed but has no rows.
  expect([idsOf(index), idsOf(index, '2024-05'), idsOf(index, '2024-5'), idsOf(index, '2020-01')]).toEqual([
    '1 2 3',
    '1 3',
    '1 2 3',
    '',
  ])
  expect(index.monthsForBook('b1')).toEqual(['2024-05', '2024-04'])

  // Moving the only April row must remove April from the list of months.
  index.set('2', row('2', '2024-05-02'))
  expect([idsOf(index, '2024-05'), index.monthsForBook('b1')]).toEqual(['1 2 3', ['2024-05']])

  index.set('1', row('1', '2024-05-06', 'b2'))
  index.delete('2')
  index.delete('3')
  expect([idsOf(index), index.monthsForBook('b1'), index.books.has('b1')]).toEqual(['', [], false])
})

test('tells a reader what changed since it last looked', () => {
  const index = new RecordIndexMap([['1', row('1')]])
  // No revision has been read yet, so the row from the constructor is not noted.
  expect(index.changes.size).toBe(0)

  const first = index.revision
  index.set('2', row('2'))
  const second = index.revision
  // Setting the same key again moves its entry to a later serial, so it appears once, and for both
  // readers.
  index.set('2', row('2'))
  index.delete('1')
  expect(index.delete('missing')).toBe(false)
  expect([index.changesSince(first), index.changesSince(second)]).toEqual([
    ['2', '1'],
    ['2', '1'],
  ])
  expect(index.changesSince(index.revision)).toEqual([])
  // A revision ahead of the index cannot be answered, hence null and not an empty list.
  expect(index.changesSince(index.revision + 1)).toBeNull()
})

test('a reader who fell too far behind, or whose rows were cleared, starts over', () => {
  const index = new RecordIndexMap()
  const start = index.revision
  // Makes 2049 changes, one more than the journal holds. The first entry is dropped, so revision
  // start is too old while start + 1 still gets the other 2048.
  for (let id = 0; id <= 2048; id++) index.set(`${id}`, row(`${id}`))
  expect(index.changesSince(start)).toBeNull()
  expect(index.changesSince(start + 1)).toHaveLength(2048)

  const before = index.revision
  index.clear()
  expect([index.changesSince(before), index.size, idsOf(index)]).toEqual([null, 0, ''])
})
