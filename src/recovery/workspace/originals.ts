/*
 * Decides for each record of a package whether it can be changed or only read. It first gathers
 * the disputed ids, the unconfirmed changes of each record and the rows kept by earlier
 * workspaces. One pass over the transactions then finds repeated ids and groups transfer legs, and
 * a second judges each row with the checks in `proof`. A failed check becomes the row's reason,
 * and the result keeps the order of the package.
 */
import { canonicalJson } from '@/base/canonical-json'
import { Failure, sentenceOf } from '@/base/failure'
import { inBatches, type SlicedWork } from '@/base/slices'
import { isDeletedRow } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'
import { compareOutboxEvents, eventEntityIds, type RecordEvent } from '@/storage/changes/outbox-order'
import { isCount } from '@/storage/claims/chains/resumable-create'
import { buildConflictGroups } from '@/storage/conflicts/conflict-groups'
import type { PackageData } from '../package/recovery-package'
import type { WorkspaceBook } from './books'
import type { WorkspaceArchive } from './export-workspace'
import { assertProvenRecord, assertProvenTransfer } from './proof'

/** A record of the package. */
export interface WorkspaceOriginal {
  row: TransactionRow
  /** Why it can only be read. Empty when the package proves all that has happened to it. */
  reason: string
}

/** Finds out which records of a package may be changed: those that a claim could carry on later. */
export function* validateWorkspaceOriginals(
  data: PackageData,
  books: WorkspaceBook[],
): SlicedWork<WorkspaceOriginal[]> {
  const currencies = new Map(books.map(({ id, currency }) => [id, currency]))
  const disputed = disputedRecords(data, books)
  const histories = yield* collectHistories(data)
  const formerRow = yield* archivedRows(data)

  const known = new Set<string>()
  const repeated = new Set<string>()
  const transfers = new Map<string, TransactionRow[]>()
  // This pass has to finish before any row is judged, because a duplicate or the other leg may
  // come later in the list. With ids a, b, a, both rows called a become read-only.
  yield* inBatches(data.transactions, (row) => {
    if (known.has(row.id)) repeated.add(row.id)
    known.add(row.id)
    // A row of another type that shares a batch is grouped too, so it counts as a leg when the
    // transfer of that batch is checked.
    if (row.type !== 'TRANSFER' && !row.batch_id) return
    const legs = transfers.get(transferKey(row))
    if (legs) legs.push(row)
    else transfers.set(transferKey(row), [row])
  })

  function assertEditable(row: TransactionRow) {
    const { id, book_id, notes, version } = row
    const currency = currencies.get(book_id)
    const isClear = !repeated.has(id) && !disputed.has(id) && typeof (notes ?? '') === 'string'
    // A null currency, from a book whose currency is unclear, fails here as well. The version must
    // be a count, and so must the next one.
    if (!currency || !isClear || !isCount(version, 1) || !isCount(version + 1, 2)) {
      throw new Failure('资料、版本或冲突状态尚需核对')
    }
    if (row.type !== 'TRANSFER') return assertProvenRecord(row, histories.get(id), currency)
    // The first pass has put every TRANSFER row under its key, so this list exists and includes
    // the row itself.
    const legs = transfers.get(transferKey(row))!
    if (legs.some((leg) => repeated.has(leg.id))) throw new Failure('关联流水标识重复')
    assertProvenTransfer(row, legs, histories.get(id), formerRow, currency)
  }

  const originals: WorkspaceOriginal[] = []
  yield* inBatches(data.transactions, (row) => {
    // Deleted records are left out altogether, not listed as read-only. They have still been
    // counted as legs and as repeated ids above.
    if (isDeletedRow(row) || histories.get(row.id)?.some(isWaitingDeletion)) return
    originals.push({ row, reason: reasonFor(() => assertEditable(row)) })
  })
  return originals
}

/**
 * Anything thrown marks just this one record, so a single broken row does not stop the validation
 * of the others.
 */
function reasonFor(check: () => void): string {
  try {
    check()
    return ''
  } catch (error) {
    return sentenceOf(error, '原材料尚需核对')
  }
}

/** What somebody was still to decide on the device. */
function disputedRecords({ outbox_events, conflicts }: PackageData, books: WorkspaceBook[]): Set<string> {
  const groups = books.flatMap(({ id }) => {
    const isOfBook = ({ book_id }: { book_id: string }) => book_id === id
    // `filter` has made a new array, so sorting in place leaves the package's own order alone.
    const events = outbox_events.filter(isOfBook).sort(compareOutboxEvents)
    return buildConflictGroups(id, events, conflicts.filter(isOfBook))
  })
  return new Set(groups.flatMap(({ entity_ids }) => entity_ids))
}

/** The changes of each record that the server had not confirmed, in their order. */
function* collectHistories({ outbox_events }: PackageData): SlicedWork<Map<string, RecordEvent[]>> {
  const histories = new Map<string, RecordEvent[]>()
  // Sorting before grouping puts each history in order, which the proofs need: they take the first
  // event as the start of the chain. An event that names legs a and b goes into both histories.
  yield* inBatches([...outbox_events].sort(compareOutboxEvents), (event) => {
    if (event.entity_type !== 'transaction') return
    for (const id of eventEntityIds(event)) {
      const history = histories.get(id)
      if (history) history.push(event)
      else histories.set(id, [event])
    }
  })
  return histories
}

/**
 * A rejected deletion does not hide the record.
 */
const isWaitingDeletion = ({ action, state }: RecordEvent) => action === 'DELETE' && state !== 'REJECTED'

/** Tells how a record stood at a version before an earlier workspace changed it, unless two of them disagree. */
function* archivedRows({ recovery_archive }: PackageData) {
  const rows = new Map<string, TransactionRow | undefined>()
  // Archive entries of other kinds have no `original_rows` and add nothing.
  const kept = (recovery_archive as Partial<WorkspaceArchive>[]).flatMap(
    ({ original_rows }) => original_rows ?? [],
  )
  yield* inBatches(kept, (row) => {
    const key = versionKey(row, row.version)
    // Identical copies of a version are fine. If one archive has version 3 with amount 5 and
    // another with 6, the entry becomes undefined, and a transfer that needs it cannot be proven.
    const isClear = !rows.has(key) || canonicalJson(rows.get(key)) === canonicalJson(row)
    rows.set(key, isClear ? row : undefined)
  })
  return (row: TransactionRow, version: number) => rows.get(versionKey(row, version))
}

/**
 * The version is passed separately because the lookup asks for an earlier one than the row
 * carries.
 */
const versionKey = ({ book_id, id }: TransactionRow, version?: number) =>
  JSON.stringify([book_id, id, version])

/** The legs of a transfer share a batch. */
const transferKey = ({ book_id, batch_id, id }: TransactionRow) => JSON.stringify([book_id, batch_id || id])
