/** What became of one packaged change, and whether it can go on. */
export interface OfflineClaimItem {
  sync_id: string
  entity_id: string
  state: 'READY' | 'REVIEW' | 'COMPLETED' | 'CANCELLED' | 'FAILED' | 'PROCESSING'
  reason: string
  amount: string
  currency: string
  date: string
  action: string
  version?: number
  order?: number
  /** Names both accounts of a transfer. */
  transfer?: string
}

/** What a claim would do. It is shown before anything is written. */
export interface OfflineClaimReport {
  package_id: string
  user_id: string
  book_id: string
  book_name: string
  checked_at: string
  items: OfflineClaimItem[]
  blockers: string[]
  ready: number
  completed: number
  cancelled: number
  /** All or nothing: one obstacle holds up everything. */
  canResume: boolean
  attachments: number
  automatic_sources: number
  rows_kept: number
  rows_deleted: number
}
