import type { TransactionRow } from '@/ledger/types'
import type { ArchivedChanges, LocalAttachment } from '@/storage/store/schema'
import type { StoredRecords } from '@/storage/store/stored-records'
import { asStored } from '../package/attachment-bytes'
import type { PackageFile } from '../package/recovery-package'
import { createRecoveryPackage } from '../package/write-package'
import { readWorkspaceState } from './store'
import type { WorkspaceHandle } from './workspace'

/** What a package says of the workspace that it comes from. */
export interface WorkspaceArchive {
  id: string
  kind: 'ISOLATED_WORKSPACE_EXPORT'
  /** The package on top of which the changes were made. */
  parent_digest: string
  revision: number
  new_sync_ids: string[]
  /** The changed records as that package had them. */
  original_rows: TransactionRow[]
}

/** A new package: the old one, with every change of the workspace as one that waits to be sent. */
export async function exportWorkspacePackage(
  workspace: WorkspaceHandle,
  writing: Parameters<typeof createRecoveryPackage>[3],
): Promise<PackageFile> {
  const { id, opened } = workspace
  const { transactions, outbox_events, recovery_archive, local_attachments, ...others } = opened.data
  const { revision, entries, events } = await readWorkspaceState(workspace)
  const overridden = new Set(entries.map((entry) => entry.id))
  const archive: WorkspaceArchive = {
    id: `workspace:${id}:${revision}`,
    kind: 'ISOLATED_WORKSPACE_EXPORT',
    parent_digest: id,
    revision,
    new_sync_ids: events.map(({ sync_id }) => sync_id),
    original_rows: transactions.filter((row) => overridden.has(row.id)),
  }
  const pictures: LocalAttachment[] = []
  // One by one, since each of them fills the memory.
  for (const picture of local_attachments) pictures.push(await asStored(picture))
  const records: StoredRecords = {
    ...others,
    transactions: [
      ...transactions.filter((row) => !overridden.has(row.id)),
      ...entries.flatMap(({ row }) => row ?? []),
    ],
    outbox: [...outbox_events, ...events],
    recovery_archive: [...recovery_archive, archive as object as ArchivedChanges],
    local_attachments: pictures,
  }
  return createRecoveryPackage(opened.user_key, records, opened.sidecars, writing)
}
