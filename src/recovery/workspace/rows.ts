/*
 * Builds one page of a book by merging the package's records with the workspace's changes. Both
 * lists have to be in the order of `compareWorkspaceRows`: the changes are sorted here, the
 * originals must arrive that way. The whole merged list is made before slicing, since the total
 * needs it.
 */
import { Failure } from '@/base/failure'
import { inBatches, type SlicedWork } from '@/base/slices'
import { entryAmountText } from '@/ledger/money-text'
import type { TransactionRow } from '@/ledger/types'
import type { WorkspaceOriginal } from './originals'
import type { WorkspaceState } from './store'
import { compareWorkspaceRows, type WorkspaceHandle } from './workspace'

export interface WorkspaceRow {
  row: TransactionRow
  /** The package has it, too, perhaps in an earlier state. */
  original: boolean
  /** Why it can only be read; empty when it can be changed. */
  reason: string
}

export interface WorkspacePage {
  /** How many there are on all pages. */
  total: number
  rows: WorkspaceRow[]
}

/** A page of a book as it stands in the workspace. `query` keeps the records that contain it. */
export function* pageWorkspaceRows(
  { originals }: WorkspaceHandle,
  { entries }: WorkspaceState,
  bookId: string,
  query = '',
  offset = 0,
  limit = 20,
): SlicedWork<WorkspacePage> {
  // An offset past the end is allowed and gives an empty page with the true total.
  if (!isWithin(offset, 0, Infinity) || !isWithin(limit, 1, 100)) throw new Failure('分页范围无效')
  const words = query.trim().toLowerCase()
  const isWanted = (row: TransactionRow) => row.book_id === bookId && (!words || contains(row, words))

  // Entries without a row, which are deletions, count here too; otherwise the packed original
  // would show up again.
  const overridden = new Set(entries.map(({ id }) => id))
  const changed = entries
    .flatMap(({ row }) => (row && isWanted(row) ? { row, reason: '' } : []))
    .sort((a, b) => compareWorkspaceRows(a.row, b.row))
  const packed = new Set<string>()
  const found: WorkspaceOriginal[] = []
  yield* inBatches(originals, (original) => {
    const { row } = original
    // Changes that sort before this original go in first; on a tie the original leads.
    while (changed[0] && compareWorkspaceRows(changed[0].row, row) < 0) found.push(changed.shift()!)
    // The packed version is skipped even if the query matches it. Its changed row takes whatever
    // place its new contents give it.
    if (overridden.has(row.id)) packed.add(row.id)
    else if (isWanted(row)) found.push(original)
  })
  // What remains sorts after the last original.
  found.push(...changed)
  const rows = found.slice(offset, offset + limit).map(({ row, reason }) => ({
    row,
    original: !overridden.has(row.id) || packed.has(row.id),
    reason,
  }))
  return { total: found.length, rows }
}

function contains(row: TransactionRow, words: string): boolean {
  const { notes, raw_notes, trans_date, account_name, category_name } = row
  // A query of digits, dots and commas is also compared with the amount, commas removed on both
  // sides: 1,234 finds 1234.50.
  return (
    [notes, raw_notes, trans_date, account_name, category_name].some((text) =>
      text?.toLowerCase().includes(words),
    ) ||
    (/^[\d.,]+$/.test(words) && plain(entryAmountText(row)).includes(plain(words)))
  )
}

const plain = (figure: string) => figure.replaceAll(',', '')

/**
 * `isSafeInteger` also turns away NaN and fractions, and caps an offset whose upper bound is
 * Infinity.
 */
const isWithin = (value: number, least: number, most: number) =>
  Number.isSafeInteger(value) && value >= least && value <= most
