import type { OutboxEvent } from '@/ledger/outbox-event'
import type { OtherBook } from './other-books'

/** What became of one packaged change, and whether it can go on. */
export interface OfflineClaimItem {
  sync_id: string
  /** The record, category or account. */
  entity_id: string
  state: 'READY' | 'REVIEW' | 'COMPLETED' | 'CANCELLED' | 'FAILED' | 'PROCESSING'
  reason: string
  amount: string
  currency: string
  date: string
  action: OutboxEvent['action']
  version?: number
  order?: number
  /** Names both accounts of a transfer. */
  transfer?: string
}

/** Whether a change can neither go on nor be left alone. */
export const isHeld = ({ state }: Pick<OfflineClaimItem, 'state'>) =>
  !['READY', 'COMPLETED', 'CANCELLED'].includes(state)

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
  /** All or nothing: whatever is held up holds up the others, too. */
  canResume: boolean
  /** What is held up can stay in the package, while the others go on. */
  canLeaveOthers: boolean
  /** What is held up. */
  held: OfflineClaimItem[]
  attachments: number
  automatic_sources: number
  rows_kept: number
  rows_deleted: number
  /** How many changes of the book are more than one claim takes, and follow in the next. */
  later: number
  /** The package has changes of these as well. */
  other_books: OtherBook[]
}
