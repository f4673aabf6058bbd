import { compareTexts } from '@/base/compare-texts'
import { finishInSlices, sortInBatches } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import type { RecoveryPackage } from '../package/recovery-package'
import { collectWorkspaceBooks, type WorkspaceBook } from './books'
import { validateWorkspaceOriginals, type WorkspaceOriginal } from './originals'

/** A kept package on top of which somebody keeps books, without a login and apart from the ledger. It never changes. */
export interface WorkspaceHandle {
  /** The digest of the package. */
  id: string
  opened: RecoveryPackage
  books: WorkspaceBook[]
  /** The records that the package has not lost, newest first. */
  originals: WorkspaceOriginal[]
}

/** Takes the package as the recovery screen has read it: to read a large one again would hold up the page. */
export async function openRecoveryWorkspace(
  opened: RecoveryPackage,
  turn?: () => unknown,
): Promise<WorkspaceHandle> {
  const books = await finishInSlices(collectWorkspaceBooks(opened), turn)
  const originals = await finishInSlices(validateWorkspaceOriginals(opened.data, books), turn)
  const sorting = sortInBatches(originals, (a, b) => compareWorkspaceRows(a.row, b.row))
  return { id: opened.integrity.digest, opened, books, originals: await finishInSlices(sorting, turn) }
}

/** The order of a workspace's lists. */
export const compareWorkspaceRows = (a: TransactionRow, b: TransactionRow) =>
  compareTexts(b.trans_date, a.trans_date) ||
  compareTexts(b.trans_time ?? '', a.trans_time ?? '') ||
  compareTexts(a.id, b.id)
