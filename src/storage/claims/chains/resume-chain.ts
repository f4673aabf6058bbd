import type { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionRow } from '@/ledger/types'
import type { RecordEvent } from '../../changes/outbox-order'

/** How a record goes on from where the server has it. Both legs of a transfer have the same events. */
export interface ResumeChain {
  /** What the server never received, in order. */
  events: RecordEvent[]
  /** The record after them; null when they end in its deletion. */
  row: TransactionRow | null
  /** The record as the server has it now, unless the events make it. */
  base?: TransactionRow
}

/** What becomes of all packaged changes of one record, transfer, category or account. */
export interface ChainVerdict {
  events: OutboxEvent[]
  /** By the ids of the records. There are none when the server has everything, or when something holds the changes up. */
  chains: Map<string, ResumeChain>
  /** Why the changes can't go on. */
  obstacle?: Failure
  /** New categories and accounts of the same package that have to be on the server before. */
  after: ChainVerdict[]
}
