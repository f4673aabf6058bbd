/*
 * Turns one command on a record into stored rows and one stored event, within a single IndexedDB
 * transaction. What depends on the package alone (the originals, the rules of the book, the last
 * packed sequence number) is worked out before the transaction starts. What another window may
 * have changed is read inside it. There a repeat is answered from its stored result first, then
 * the version is compared, and only then are rows, event and revision written together.
 */
import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionRow } from '@/ledger/types'
import { answer } from '@/platform/database'
import { listWorkspaceMetadata } from './books'
import { changeRecords, type BookRules } from './change-records'
import { checkCommand, type WorkspaceCommand } from './command'
import {
  readRevision,
  runWorkspaceTransaction,
  type WorkspaceEntry,
  type WorkspaceEvent,
  type WorkspaceSaveResult,
} from './store'
import type { WorkspaceHandle } from './workspace'

/** Saves a change in the workspace, once. When it is refused, nothing has been written. */
export async function saveWorkspaceCommand(
  workspace: WorkspaceHandle,
  command: WorkspaceCommand,
): Promise<WorkspaceSaveResult> {
  const { id: workspace_id, opened } = workspace
  const { book_id, row_id, operation_id: sync_id } = command
  const concerned = findOriginals(workspace, command)
  const rules: BookRules = {
    currency: checkCommand(workspace, command, concerned),
    accounts: listWorkspaceMetadata(opened, book_id, 'account'),
    categories: listWorkspaceMetadata(opened, book_id, 'category'),
  }
  // Saved changes are numbered on from here: with a packed event at 7, revision 1 becomes sequence
  // 8.
  const lastPacked = lastSeq(opened.data.outbox_events)
  const fingerprint = JSON.stringify(command)

  return runWorkspaceTransaction('readwrite', async (transaction) => {
    const entries = transaction.objectStore('entries')
    const events = transaction.objectStore('events')
    // This must come before assertAsSeen: the first save has raised the record's version, so a
    // repeat would be refused as stale instead of getting its stored result.
    const saved = await answer<WorkspaceEvent | undefined>(events.get([workspace_id, sync_id]))
    if (saved) return repeat(saved, fingerprint)

    /** What the workspace knows of a record goes before the package. */
    async function readRow(id: string): Promise<TransactionRow | null | undefined> {
      const entry = await answer<WorkspaceEntry | undefined>(entries.get([workspace_id, book_id, id]))
      // The entry is tested and not its row: a null row means deleted here, and must not bring the
      // record back out of the package. Undefined means that neither side knows the id.
      return entry ? entry.row : concerned.find(({ row }) => row.id === id)?.row
    }
    // The named record comes first, because before[0] is read as its state below. The Set drops
    // its second mention among the originals.
    const ids = [...new Set([row_id, ...concerned.map(({ row }) => row.id)])]
    const before = await Promise.all(ids.map(readRow))
    assertAsSeen(command, before[0])

    const revision = (await readRevision(transaction, workspace_id)) + 1
    if (!Number.isSafeInteger(lastPacked + revision)) {
      throw new Failure('工作区操作顺序超出范围，请保留材料')
    }
    const { event, after } = changeRecords(
      command,
      before.filter((row) => row != null),
      rules,
      lastPacked + revision,
    )
    const rowAfter = (id: string) => after.find((row) => row.id === id) ?? null
    // Both legs of a transfer get this version, and so does a deleted row: 1 becomes 2, and a new
    // record starts at 1.
    const version = (before[0]?.version ?? 0) + 1
    for (const id of ids) {
      entries.put({ workspace_id, book_id, id, row: rowAfter(id), version } satisfies WorkspaceEntry)
    }
    const result = { row: rowAfter(row_id), revision, replayed: false }
    events.add({ workspace_id, sync_id, fingerprint, event, result } satisfies WorkspaceEvent)
    transaction.objectStore('heads').put({ id: workspace_id, revision })
    return result
  })
}

/** The record that a command names, with the other leg of a transfer. */
function findOriginals({ originals }: WorkspaceHandle, { book_id, row_id }: WorkspaceCommand) {
  const named = originals.find(({ row }) => row.id === row_id && row.book_id === book_id)
  const batchId = named?.row.type === 'TRANSFER' && named.row.batch_id
  // An id unknown to the package gives an empty list, as for a new record.
  if (!batchId) return named ? [named] : []
  return originals.filter(({ row }) => row.batch_id === batchId && row.book_id === book_id)
}

function repeat({ fingerprint, result }: WorkspaceEvent, command: string): WorkspaceSaveResult {
  if (fingerprint !== command) throw new Failure('同一操作编号对应不同内容，请重新保存')
  return { ...result, replayed: true }
}

function assertAsSeen({ action, expected_version }: WorkspaceCommand, row?: TransactionRow | null) {
  // CREATE wants undefined and not null, so an id that was deleted here cannot be made again.
  const isAsSeen = action === 'CREATE' ? row === undefined : row && row.version === expected_version
  if (!isAsSeen) throw new Failure('账目已在其他窗口改变，请刷新后重新编辑')
}

/** The changes of the workspace follow all that wait in the package. */
const lastSeq = (events: OutboxEvent[]) =>
  events.reduce(
    (last, { local_seq }) => (Number.isSafeInteger(local_seq) ? Math.max(last, local_seq!) : last),
    0,
  )
