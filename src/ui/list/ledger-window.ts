import type { DayGroup, TransactionRow } from '@/ledger/types'

export interface LedgerHeaderRow {
  kind: 'header'
  key: string
  day: DayGroup
  /** The place of the day in the list of days. */
  dayIndex: number
  /** The place of the day's header among the rows. */
  header: number
}

export interface LedgerItemRow {
  kind: 'item'
  key: string
  day: DayGroup
  dayIndex: number
  header: number
  item: TransactionRow
  first: boolean
  last: boolean
  /** The place among all records, from 1. */
  ordinal: number
}

export type LedgerListRow = LedgerHeaderRow | LedgerItemRow

/** A row that is drawn, and the space to leave before it for those that are not. */
export interface DrawnRow {
  row: LedgerListRow
  gap: number
}

export const MOST_UNWINDOWED = 80
export const ROWS_BEYOND_VIEW = 450

const USUAL_HEIGHTS = { header: 45, item: 68 }

/** Every day that has records as one header and its records, in one line. */
export function ledgerRows(days: readonly DayGroup[]): LedgerListRow[] {
  const rows: LedgerListRow[] = []
  let ordinal = 0
  days.forEach((day, dayIndex) => {
    const { items } = day
    if (!items.length) return
    const header = rows.length
    rows.push({ kind: 'header', key: `day:${day.date_str}`, day, dayIndex, header })
    items.forEach((item, index) => {
      const place = { first: index === 0, last: index === items.length - 1, ordinal: ++ordinal }
      rows.push({ kind: 'item', key: `tx:${item.id}`, day, dayIndex, header, item, ...place })
    })
  })
  return rows
}

export const countItems = (rows: readonly LedgerListRow[]) => {
  const last = rows.at(-1)
  return last?.kind === 'item' ? last.ordinal : 0
}

/** A row counts with the height it was last seen with, and until then with the usual one. */
export const heightOf = (row: LedgerListRow, measured: ReadonlyMap<string, number>) =>
  measured.get(row.key) ?? USUAL_HEIGHTS[row.kind]

/** Where each row begins; the last entry is the height of all. */
export function rowOffsets(
  rows: readonly LedgerListRow[],
  measured: ReadonlyMap<string, number>,
): Float64Array {
  const offsets = new Float64Array(rows.length + 1)
  rows.forEach((row, index) => (offsets[index + 1] = offsets[index]! + heightOf(row, measured)))
  return offsets
}

/** The first row that ends below `y`, or the last one. */
export function rowAt(offsets: Float64Array, y: number): number {
  let low = 0
  let high = Math.max(0, offsets.length - 2)
  while (low < high) {
    const middle = (low + high) >> 1
    if (offsets[middle + 1]! > y) high = middle
    else low = middle + 1
  }
  return low
}

/** The rows from `first` to `last`, and the focused one wherever it is. */
export function drawnRows(
  rows: readonly LedgerListRow[],
  offsets: Float64Array,
  [first, last]: readonly [number, number],
  focused = -1,
): DrawnRow[] {
  const indexes = rows.slice(first, last + 1).map((_, index) => first + index)
  if (focused >= 0 && focused < first) indexes.unshift(focused)
  if (focused > last) indexes.push(focused)

  let end = 0
  return indexes.map((index) => {
    const gap = offsets[index]! - end
    end = offsets[index + 1]!
    return { row: rows[index]!, gap }
  })
}

/** The header of the day being read, once its lower part, the bar, would leave the view; else -1. */
export function pinnedHeader(
  rows: readonly LedgerListRow[],
  offsets: Float64Array,
  scrolled: number,
  barHeight: number,
): number {
  const header = scrolled > 0 ? rows[rowAt(offsets, scrolled)]?.header : undefined
  return header !== undefined && scrolled > offsets[header + 1]! - barHeight ? header : -1
}
