import type { TransactionRow } from '@/ledger/types'
import { answer, smallDatabase } from '@/platform/database'
import { compareOutboxEvents, type RecordEvent } from '@/storage/changes/outbox-order'

// What is changed in a workspace lies apart from every ledger, under the digest of its package.

/** A record as it stands in the workspace, in place of the one in the package. */
export interface WorkspaceEntry {
  workspace_id: string
  book_id: string
  id: string
  /** Null once it has been deleted here. */
  row: TransactionRow | null
  version: number
}

export interface WorkspaceEvent {
  workspace_id: string
  sync_id: string
  /** The command as text: a repeat has the same. */
  fingerprint: string
  event: RecordEvent
  result: WorkspaceSaveResult
}

export interface WorkspaceSaveResult {
  /** Null after a deletion. */
  row: TransactionRow | null
  /** The number of the change in its workspace. */
  revision: number
  /** It had been saved before, and nothing was done now. */
  replayed: boolean
}

export interface WorkspaceState {
  revision: number
  entries: WorkspaceEntry[]
  /** In their order. */
  events: RecordEvent[]
}

export const runWorkspaceTransaction = smallDatabase('CoinQuillRecoveryWorkspace', {
  heads: { keyPath: 'id' },
  entries: {
    keyPath: ['workspace_id', 'book_id', 'id'],
    indexes: { workspace: 'workspace_id', row: ['workspace_id', 'id'] },
    unique: ['row'],
  },
  events: { keyPath: ['workspace_id', 'sync_id'], indexes: { workspace: 'workspace_id' } },
})

export const readWorkspaceState = ({ id }: { id: string }): Promise<WorkspaceState> =>
  runWorkspaceTransaction('readonly', async (transaction) => {
    const ofWorkspace = <Stored>(store: string) =>
      answer<Stored[]>(transaction.objectStore(store).index('workspace').getAll(id))
    const [revision, entries, events] = await Promise.all([
      readRevision(transaction, id),
      ofWorkspace<WorkspaceEntry>('entries'),
      ofWorkspace<WorkspaceEvent>('events'),
    ])
    return { revision, entries, events: events.map(({ event }) => event).sort(compareOutboxEvents) }
  })

/** How many changes were saved. */
export async function readRevision(transaction: IDBTransaction, workspaceId: string): Promise<number> {
  const head = await answer<{ revision: number } | undefined>(
    transaction.objectStore('heads').get(workspaceId),
  )
  return head?.revision ?? 0
}
