import { Type, type Static } from 'typebox'
import type { TransactionRow } from '@/ledger/types'
import { SentEvent } from './events'

const MOST_EVENTS = 500

/** Changes that a device made. Each is judged by itself: what is wrong with one never holds up the others. */
export type SyncPushBatch = Static<typeof SyncPushBatch>
export const SyncPushBatch = Type.Object({
  events: Type.Array(Type.Unknown(), { maxItems: MOST_EVENTS, otherwise: '每批同步最多 500 个操作' }),
})

export interface SyncPushResult {
  processed_sync_ids: string[]
  rejected: RejectedEvent[]
}

export interface RejectedEvent {
  /** Null for an event that has none. */
  sync_id: string | null
  code: string
  message: string
}

/** Asks what became of events whose sender never learned it, or asks to refuse them should they still arrive. */
export type MutationQuestion = Static<typeof MutationQuestion>
export const MutationQuestion = Type.Object({
  book_id: Type.Optional(Type.String()),
  events: Type.Array(SentEvent, { maxItems: MOST_EVENTS, otherwise: '查询的操作无效' }),
  include_transfer_history: Type.Optional(Type.Boolean()),
})

export interface MutationStatusReply {
  book_id: string
  results: MutationResult[]
}

export interface MutationResult {
  sync_id: string
  /** `NOT_RECEIVED` may be sent again; with `KEY_MISMATCH` the id is known with other content. */
  state: 'NOT_RECEIVED' | 'COMPLETED' | 'CANCELLED' | 'FAILED' | 'PROCESSING' | 'KEY_MISMATCH'
  matched_request: boolean
  request_hash: string
  transfer_history?: TransferHistory
}

/** Both legs of a transfer before and after a change. */
export interface TransferHistory {
  schema: 1
  before: TransferLeg[]
  after: TransferLeg[]
}

export interface TransferLeg {
  seq: number
  row: TransactionRow
}
