/*
 * Tests the arithmetic of the list without a browser. Three days, one of them empty, become five
 * rows, and the offsets computed from them are shared by the tests of finding, drawing and
 * pinning.
 */
import { describe, expect, test } from 'vitest'
import type { DayGroup, TransactionRow } from '@/ledger/types'
import { countItems, drawnRows, ledgerRows, pinnedHeader, rowAt, rowOffsets } from './ledger-window'

const day = (date: string, ...ids: string[]) =>
  ({ date_str: date, items: ids.map((id) => ({ id }) as TransactionRow) }) as DayGroup

// 45 for a header, 68 for a record: the rows begin at 0, 45, 113, 181, 226; all end at 294.
const rows = ledgerRows([day('2027-01-03', 'a', 'b'), day('2027-01-02'), day('2027-01-01', 'c')])
const offsets = rowOffsets(rows, new Map())

test('a day without records has no header, and records are counted through', () => {
  expect(rows.map(({ key }) => key)).toEqual(['day:2027-01-03', 'tx:a', 'tx:b', 'day:2027-01-01', 'tx:c'])
  // The empty day gives no row but keeps its place among the days, so the last record has day
  // index 2; its header is row 3.
  expect(rows.at(-1)).toMatchObject({ dayIndex: 2, header: 3, ordinal: 3, first: true, last: true })
  expect(countItems(rows)).toBe(3)
  expect(countItems([])).toBe(0)
})

test('a measured height moves everything below it', () => {
  expect([...offsets]).toEqual([0, 45, 113, 181, 226, 294])
  // Record a grows from 68 to 100, so each later offset moves by 32 and its own start stays at 45.
  expect([...rowOffsets(rows, new Map([['tx:a', 100]]))]).toEqual([0, 45, 145, 213, 258, 326])
})

// A row owns its first pixel but not its end: 44 is still the header, 45 is the first record.
// Values outside the list go to the nearest end.
test.each([
  [-10, 0],
  [44, 0],
  [45, 1],
  [225, 3],
  [9999, 4],
])('at %i px stands row %i', (y, row) => {
  expect(rowAt(offsets, y)).toBe(row)
})

test('an empty list has no rows to find', () => {
  expect(rowAt(rowOffsets([], new Map()), 100)).toBe(0)
})

const drawn = (range: [number, number], focused?: number) =>
  drawnRows(rows, offsets, range, focused).map(({ row, gap }) => [row.key, gap])

describe('drawn rows', () => {
  test('leave the space of those before them', () => {
    expect(drawn([2, 3])).toEqual([
      ['tx:b', 113],
      ['day:2027-01-01', 0],
    ])
  })

  test('include the focused one on either side', () => {
    // Row 1 ends at 113 and row 3 begins at 181, which leaves a gap of 68 for the record not
    // drawn.
    expect(drawn([3, 4], 1)).toEqual([
      ['tx:a', 45],
      ['day:2027-01-01', 68],
      ['tx:c', 0],
    ])
    expect(drawn([0, 0], 4)).toEqual([
      ['day:2027-01-03', 0],
      ['tx:c', 181],
    ])
  })
})

// The first header ends at 45 and the bar is 36 high, so it is pinned beyond 9. The second ends at
// 226 and is pinned beyond 190.
test.each([
  ['at the top', 0, -1],
  ['while its own bar is still in view', 9, -1],
  ['once its bar would leave', 10, 0],
  ['to the end of the day', 180, 0],
  ['and the next day takes over', 191, 3],
])('the bar of a day is pinned: %s', (_, scrolled, header) => {
  expect(pinnedHeader(rows, offsets, scrolled, 36)).toBe(header)
})
