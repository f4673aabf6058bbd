import { canonicalJson } from '@/base/canonical-json'
import { Failure, sentenceOf } from '@/base/failure'
import { inBatches, type SlicedWork } from '@/base/slices'
import type { OutboxAction } from '@/ledger/outbox-event'
import { isDeletedRow } from '@/ledger/records'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import { transactionFingerprint } from '@/storage/changes/fingerprints'
import { compareOutboxEvents, eventEntityIds, type RecordEvent } from '@/storage/changes/outbox-order'
import { replayTransactionChain } from '@/storage/claims/chains/record-chain'
import { asCreate, assertResumableCreate, isCount } from '@/storage/claims/chains/resumable-create'
import { buildConflictGroups } from '@/storage/conflicts/conflict-groups'
import type { PackageData } from '../package/recovery-package'
import type { WorkspaceBook } from './books'
import type { WorkspaceArchive } from './export-workspace'
import { replayWorkspaceTransfer } from './replay-transfer'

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
  yield* inBatches(data.transactions, (row) => {
    if (known.has(row.id)) repeated.add(row.id)
    known.add(row.id)
    if (row.type !== 'TRANSFER' && !row.batch_id) return
    const legs = transfers.get(transferKey(row))
    if (legs) legs.push(row)
    else transfers.set(transferKey(row), [row])
  })

  function assertEditable(row: TransactionRow) {
    const { id, book_id, notes, version } = row
    const currency = currencies.get(book_id)
    const isClear = !repeated.has(id) && !disputed.has(id) && typeof (notes ?? '') === 'string'
    if (!currency || !isClear || !isCount(version, 1) || !isCount(version + 1, 2)) {
      throw new Failure('资料、版本或冲突状态尚需核对')
    }
    if (row.type === 'TRANSFER') assertProvenTransfer(row, currency)
    else assertProvenRecord(row, currency)
  }

  function assertProvenRecord(row: TransactionRow, currency: string) {
    const { id, book_id } = row
    assertResumableCreate(asCreate(imagined('CREATE', row), row), book_id, currency, true)
    const events = histories.get(id)
    if (!events) {
      if (row.sync_status !== 'synced') throw new Failure('缺少原操作链或明确的已同步镜像')
      return
    }
    const [{ action, payload }] = events as [RecordEvent]
    const before = action === 'UPDATE' ? [payload] : []
    const last = replayTransactionChain(events, book_id, currency, before).get(id)?.row
    if (!last || !isSame(last, row)) throw new Failure('原操作链与最后流水不一致')
  }

  function assertProvenTransfer(row: TransactionRow, currency: string) {
    const legs = transfers.get(transferKey(row))!
    if (legs.some(({ id }) => repeated.has(id))) throw new Failure('关联流水标识重复')
    const events = legs.map(({ id }) => histories.get(id)).find(Boolean)
    if (!events) {
      if (legs.some((leg) => leg.sync_status !== 'synced')) throw new Failure('缺少转账原操作或已同步镜像')
      const related_ids = row.batch_id ? legs.map(({ id }) => id) : undefined
      replayWorkspaceTransfer([imagined('DELETE', { ...row, related_ids })], legs, row.book_id, currency)
      return
    }
    const [first] = events as [RecordEvent]
    const before = first.action === 'CREATE' ? [] : legs.map((leg) => formerRow(leg, first.payload.version!))
    if (!before.every((leg) => leg !== undefined)) {
      throw new Failure('缺少原转账操作之前的完整双腿镜像，原材料保留核对')
    }
    const last = replayWorkspaceTransfer(events, before, row.book_id, currency)
    const isProven = (leg: TransactionRow) => last.some((other) => other.id === leg.id && isSame(other, leg))
    if (last.length !== legs.length || !legs.every(isProven)) {
      throw new Failure('转账原操作与最终双腿不一致')
    }
  }

  const originals: WorkspaceOriginal[] = []
  yield* inBatches(data.transactions, (row) => {
    if (isDeletedRow(row) || histories.get(row.id)?.some(isWaitingDeletion)) return
    originals.push({ row, reason: reasonFor(() => assertEditable(row)) })
  })
  return originals
}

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
    const events = outbox_events.filter(isOfBook).sort(compareOutboxEvents)
    return buildConflictGroups(id, events, conflicts.filter(isOfBook))
  })
  return new Set(groups.flatMap(({ entity_ids }) => entity_ids))
}

/** The changes of each record that the server had not confirmed, in their order. */
function* collectHistories({ outbox_events }: PackageData): SlicedWork<Map<string, RecordEvent[]>> {
  const histories = new Map<string, RecordEvent[]>()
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

const isWaitingDeletion = ({ action, state }: RecordEvent) => action === 'DELETE' && state !== 'REJECTED'

/** Tells how a record stood at a version before an earlier workspace changed it, unless two of them disagree. */
function* archivedRows({ recovery_archive }: PackageData) {
  const rows = new Map<string, TransactionRow | undefined>()
  const kept = (recovery_archive as Partial<WorkspaceArchive>[]).flatMap(
    ({ original_rows }) => original_rows ?? [],
  )
  yield* inBatches(kept, (row) => {
    const key = versionKey(row, row.version)
    const isClear = !rows.has(key) || canonicalJson(rows.get(key)) === canonicalJson(row)
    rows.set(key, isClear ? row : undefined)
  })
  return (row: TransactionRow, version: number) => rows.get(versionKey(row, version))
}

const versionKey = ({ book_id, id }: TransactionRow, version?: number) =>
  JSON.stringify([book_id, id, version])

/** The legs of a transfer share a batch. */
const transferKey = ({ book_id, batch_id, id }: TransactionRow) => JSON.stringify([book_id, batch_id || id])

/** A change that nobody has made, to see whether it would be accepted. */
const imagined = (action: OutboxAction, payload: TransactionPayload): RecordEvent => ({
  sync_id: 'imagined',
  action,
  entity_type: 'transaction',
  book_id: payload.book_id,
  payload,
  client_timestamp: 0,
  retry_count: 0,
  state: 'PENDING',
  local_seq: 1,
})

const isSame = (a: TransactionRow, b: TransactionRow) =>
  transactionFingerprint(a) === transactionFingerprint(b)
