import type { FinancialFact } from '@/ledger/checkpoint'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionRow } from '@/ledger/types'
import { addStores, type ObjectStore } from '@/platform/database'
import type { DeltaChange } from '@/protocol/feed'
import type { OfflineRecoveryEvidence } from '../claims/evidence'
import type { SourceReceipt } from '../claims/sources'
import type { ConflictPlan } from '../conflicts/conflict-plans'
import type { LegacyRecoveryPlan } from '../old-data/import-recovery-plan'
import type { ConflictReview } from './conflict-review'

/** What each object store holds. */
export interface StoreRecords {
  transactions: TransactionRow
  outbox: OutboxEvent
  meta: MetaRecord
  conflicts: ConflictReview
  /** The last change of everything but records, as it was received. */
  remote_entities: DeltaChange & { book_id: string }
  recovery_archive: ArchivedChanges | ArchivedRestore | ArchivedImport
  bootstrap_rows: StagedRow<TransactionRow> & { observed_seq: number }
  local_attachments: LocalAttachment
  projection_rows: StagedRow<FinancialFact>
}

/** Changes of this device that were put aside: left unsent with their book, or settled by a plan for their conflict. */
export interface ArchivedChanges extends Partial<
  Pick<ConflictPlan, 'plan_id' | 'group_key' | 'decision' | 'snapshot' | 'preview'>
> {
  id: string
  book_id: string
  events: OutboxEvent[]
  reviews?: ConflictReview[]
  /** The records of the conflict as they were here. */
  before?: TransactionRow[]
  created_at: number
}

/** What came back from a package, and on which grounds. */
export interface ArchivedRestore {
  id: string
  book_id: string
  events?: undefined
  original_events: OutboxEvent[]
  evidence: OfflineRecoveryEvidence
  /** The changes that went on from here. */
  resumed_sync_ids?: string[]
  source_receipts?: SourceReceipt[]
  attachment_digests?: string[]
  created_at: number
}

/** Old records that came into a book, with what they were made from. */
export interface ArchivedImport extends Pick<LegacyRecoveryPlan, 'book_id' | 'rows' | 'events' | 'material'> {
  id: string
  created_at: number
}

/** A receipt image, kept under the digest of its bytes. It stays after the upload, to be shown offline. */
export interface LocalAttachment {
  book_id: string
  digest: string
  blob: Blob
  filename: string
  /** `REFUSED`: the server will never take it. `LEFT`: it waits until the person is in its book again. */
  status: 'PENDING' | 'READY' | 'REFUSED' | 'LEFT'
  created_at: number
}

/** A row of a download, kept by book and snapshot. */
export interface StagedRow<Row> {
  book_id: string
  snapshot_id: string
  id: string
  row: Row
}

export type StoreName = keyof StoreRecords
export type StagingTable = 'bootstrap_rows' | 'projection_rows'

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

/** Rises with each new store or index: devices that have the database already get it only then. */
export const DATABASE_VERSION = 7

interface LedgerStore extends ObjectStore {
  /** Whether a backup of the device takes its records along. */
  inBackup: boolean
}

const STAGED: LedgerStore = {
  keyPath: ['book_id', 'snapshot_id', 'id'],
  indexes: { session: ['book_id', 'snapshot_id'] },
  inBackup: true,
}

const STORES: Record<StoreName | typeof META_CHANGES, LedgerStore> = {
  transactions: {
    keyPath: ['book_id', 'id'],
    indexes: { book_id: 'book_id', book_batch: ['book_id', 'batch_id'] },
    inBackup: true,
  },
  outbox: { keyPath: 'sync_id', indexes: { book_id: 'book_id' }, inBackup: true },
  meta: { keyPath: 'key', inBackup: true },
  [META_CHANGES]: { keyPath: 'id', inBackup: false },
  conflicts: { keyPath: 'id', indexes: { book_id: 'book_id' }, inBackup: true },
  remote_entities: { keyPath: ['book_id', 'entity_type', 'entity_id'], inBackup: true },
  recovery_archive: { keyPath: 'id', indexes: { book_id: 'book_id' }, inBackup: true },
  bootstrap_rows: STAGED,
  local_attachments: { keyPath: ['book_id', 'digest'], indexes: { status: 'status' }, inBackup: true },
  projection_rows: STAGED,
}

export const BACKUP_STORES = Object.entries(STORES).flatMap(([name, { inBackup }]) =>
  inBackup ? (name as StoreName) : [],
)

export function upgradeDatabase(database: IDBDatabase, transaction: IDBTransaction) {
  const notesChanges = database.objectStoreNames.contains(META_CHANGES)
  addStores(database, transaction, STORES)
  if (notesChanges) return
  transaction.objectStore(META_CHANGES).put({ id: 'head', token: crypto.randomUUID(), keys: null })
}
