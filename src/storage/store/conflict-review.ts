import type { OutboxEvent } from '@/ledger/outbox-event'
import type { DeltaChange } from '@/protocol/feed'

/** Something that a person has to look at before it is settled. */
export interface ConflictReview {
  /**
   * `rejected:{sync_id}` for a change that the server refused, `remote:{book}:{seq}` for a change of the server that met
   * a waiting one of the same row, `archive:{sync_id}` for a refused change taken out of the outbox.
   */
  id: string
  book_id: string
  state: 'REVIEW_REQUIRED' | 'RECOVERY_REQUIRED' | 'RESOLVED' | 'RESOLVED_BY_SYNC'
  event?: OutboxEvent
  rejection?: Rejection
  entity_id?: string
  remote?: DeltaChange
  created_at?: number
  resolved_at?: number
  /** The accepted event that settled it, or the plan that a person confirmed. */
  resolution_sync_id?: string
  resolved_by?: string
  resolution?: string
  reopened_at?: number
}

export type Rejection = NonNullable<OutboxEvent['rejection']>

const STALE_DISPATCH_MS = 60_000

/**
 * A minute after it was sent, an event without a reply is looked up instead. When the device's clock has been put back
 * since, the time of sending lies ahead.
 */
export const isStaleDispatch = ({ dispatch }: OutboxEvent) =>
  dispatch !== undefined && Math.abs(Date.now() - dispatch.started_at) >= STALE_DISPATCH_MS

export const isOpenReview = ({ state }: ConflictReview) =>
  state === 'REVIEW_REQUIRED' || state === 'RECOVERY_REQUIRED'

/** The newest change among the reviews of one row. */
export function newestRemote(reviews: ConflictReview[]): DeltaChange | undefined {
  const changes = reviews.flatMap(({ remote }) => remote ?? [])
  return changes.reduce<DeltaChange | undefined>(
    (newest, change) => (newest && newest.seq >= change.seq ? newest : change),
    undefined,
  )
}
