import type { FinancialCheckpoint } from '@/ledger/checkpoint'
import type { AccountRow, CategoryRow, MetadataKind } from '@/ledger/types'
import type { AdjustmentLog as BookedAdjustment } from '@/protocol/adjustment-logs'

// What stands in `meta`, as far as it needs more than a number. `meta-keys.ts` says where.

export interface EntryRows {
  category: CategoryRow
  account: AccountRow
}

export type EntryRow = EntryRows[MetadataKind]

/** The server's list of a book's categories or accounts, as the device last received it. */
export interface EntryCache<Row = EntryRow> {
  rows: Row[]
  /** Rises with every change of the list, also with local ones: a list fetched before it is stale. */
  revision: number
  /**
   * The server sequence that the list reflects, or 0 when it came without one. It is missing until the whole list has come
   * from the server: what is held until then is an old copy, or nothing but the place of what was made here.
   */
  observed_seq?: number
}

/** A category or account as a queued change leaves it. */
export interface EntryDraft<Row = EntryRow> {
  row: Row
  sync_id: string
}

/** What a person reads later about a balance that they corrected. */
export interface AdjustmentLog extends BookedAdjustment {
  /** `ARCHIVED` when a conflict decision took the correction back. */
  state: 'PENDING' | 'SYNCED' | 'REJECTED' | 'ARCHIVED'
}

/** How far the full download of a book has come. */
export interface BootstrapState {
  snapshot_id: string
  /** The sequence that the download reflects. */
  anchor_seq: number
  /** The count of lists taken in when it began. */
  started_cache_revision: number
  next_cursor?: string | null
  /** Every page is here. */
  ready: boolean
  /** The rows have taken their place in the ledger. */
  completed: boolean
  /** The book had been here before. */
  again?: boolean
}

/** A checkpoint without its rows, which have a store of their own. */
export interface StoredCheckpoint extends Omit<FinancialCheckpoint, 'rows'> {
  count: number
  last_id: string
  next_cursor?: string | null
  ready: boolean
  checkpoint_validator?: string | null
}

/** A checkpoint on its way here. It takes the place of the active one when it is complete. */
export type StagedCheckpoint = Omit<StoredCheckpoint, 'saved_at'> & {
  /** The booked changes that stood here when the download began, which it therefore holds: `sync_id` by intent key. */
  settled: Record<string, string>
}

/** What a confirmed repair has done. */
export interface RecoveryReceipt {
  receipt_id: string
  /** True when the repair had been made before and nothing was done now. */
  replayed: boolean
  inserted: number
  new_sync_ids: string[]
}

/** Which changes of a lost device go on from here. */
export interface OfflineClaimReceipt {
  package_digest: string
  book_id: string
  sync_ids: string[]
  /** As in `RecoveryReceipt`. */
  replayed: boolean
}

/** The receipt with all that the repair depended on. */
export interface StoredReceipt<Receipt = RecoveryReceipt> {
  signature: string
  receipt: Receipt
}
