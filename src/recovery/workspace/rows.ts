import { Failure } from '@/base/failure'
import { inBatches, sortInBatches, type SlicedWork } from '@/base/slices'
import { entryAmountText } from '@/ledger/money-text'
import type { TransactionRow } from '@/ledger/types'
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
  if (!isWithin(offset, 0, Infinity) || !isWithin(limit, 1, 100)) throw new Failure('分页范围无效')
  const words = query.trim().toLowerCase()
  const isWanted = (row: TransactionRow) => row.book_id === bookId && (!words || contains(row, words))

  const overridden = new Set(entries.map(({ id }) => id))
  const known = new Set<string>()
  const found: WorkspaceRow[] = []
  yield* inBatches(originals, ({ row, reason }) => {
    if (overridden.has(row.id)) known.add(row.id)
    else if (isWanted(row)) found.push({ row, original: true, reason })
  })
  for (const { id, row } of entries) {
    if (row && isWanted(row)) found.push({ row, original: known.has(id), reason: '' })
  }
  const sorted = yield* sortInBatches(found, (a, b) => compareWorkspaceRows(a.row, b.row))
  return { total: sorted.length, rows: sorted.slice(offset, offset + limit) }
}

function contains(row: TransactionRow, words: string): boolean {
  const { notes, raw_notes, trans_date, account_name, category_name } = row
  const amount = entryAmountText(row).replaceAll(',', '')
  return [notes, raw_notes, trans_date, amount, account_name, category_name].some((text) =>
    text?.toLowerCase().includes(words),
  )
}

const isWithin = (value: number, least: number, most: number) =>
  Number.isSafeInteger(value) && value >= least && value <= most
