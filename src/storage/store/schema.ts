import type { OutboxEvent, TransactionRow } from '@/ledger/types'
import type { LocalAttachment } from './attachments'
import type { CheckpointRow } from '../mirror/checkpoint-page'
import type { ConflictReview } from '../conflicts/conflict-review'
import type { DeltaChange } from '../mirror/delta-change'

/** What each object store holds. */
export interface StoreRecords {
  transactions: TransactionRow
  outbox: OutboxEvent
  meta: MetaRecord
  conflicts: ConflictReview
  /** The last change of everything but records, as it was received. */
  remote_entities: DeltaChange & { book_id: string }
  recovery_archive: any
  bootstrap_rows: StagedRow<TransactionRow> & { observed_seq: number }
  local_attachments: LocalAttachment
  projection_rows: StagedRow<CheckpointRow>
}

/** A row of a download that is not complete yet. */
export interface StagedRow<Row> {
  book_id: string
  snapshot_id: string
  id: string
  row: Row
}

export type StoreName = keyof StoreRecords

export interface MetaRecord {
  key: string
  value: any
  [field: string]: unknown
}

/** Names the present content of `meta`, so that a reader can ask for what changed since. */
export interface MetaChangeHead {
  id: 'head'
  token: string
  previous?: string
  /** The keys changed since `previous`; null when they were too many, or not noted. */
  keys: string[] | null
}

export const META_CHANGES = 'runtime_meta_changes'

export const DATABASE_VERSION = 7

const STORES: Record<string, { keyPath: string | string[]; indexes?: Record<string, string | string[]> }> = {
  transactions: {
    keyPath: ['book_id', 'id'],
    indexes: { book_id: 'book_id', book_batch: ['book_id', 'batch_id'] },
  },
  outbox: { keyPath: 'sync_id', indexes: { book_id: 'book_id' } },
  meta: { keyPath: 'key' },
  [META_CHANGES]: { keyPath: 'id' },
  conflicts: { keyPath: 'id', indexes: { book_id: 'book_id' } },
  remote_entities: { keyPath: ['book_id', 'entity_type', 'entity_id'] },
  recovery_archive: { keyPath: 'id', indexes: { book_id: 'book_id' } },
  bootstrap_rows: {
    keyPath: ['book_id', 'snapshot_id', 'id'],
    indexes: { session: ['book_id', 'snapshot_id'] },
  },
  local_attachments: { keyPath: ['book_id', 'digest'], indexes: { status: 'status' } },
  projection_rows: {
    keyPath: ['book_id', 'snapshot_id', 'id'],
    indexes: { session: ['book_id', 'snapshot_id'] },
  },
}

/** Adds whatever an older database lacks. What it holds stays as it is. */
export function upgradeDatabase(database: IDBDatabase, transaction: IDBTransaction) {
  for (const [name, { keyPath, indexes = {} }] of Object.entries(STORES)) {
    const exists = database.objectStoreNames.contains(name)
    const store = exists ? transaction.objectStore(name) : database.createObjectStore(name, { keyPath })
    for (const [index, path] of Object.entries(indexes)) {
      if (!store.indexNames.contains(index)) store.createIndex(index, path)
    }
    if (!exists && name === META_CHANGES) store.put({ id: 'head', token: crypto.randomUUID(), keys: null })
  }
}
