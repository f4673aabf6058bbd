import type { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionRow } from '@/ledger/types'
import type { EventChain } from '../../changes/fingerprints'

/**
 * What the server never received of a record's changes, and the record after them. Both legs of a transfer have the same
 * events.
 */
export interface ResumeChain extends EventChain {
  /** The record as the server has it now, unless the events make it. */
  base?: TransactionRow
}

export const basesOf = (chains: Map<string, ResumeChain>): TransactionRow[] =>
  [...chains.values()].flatMap(({ base }) => base ?? [])

/** What becomes of all packaged changes of one record, transfer, category or account. */
export interface ChainVerdict {
  events: OutboxEvent[]
  /** By the ids of the records. There are none when the server has everything, or when something holds the changes up. */
  chains: Map<string, ResumeChain>
  /** Why the changes can't go on. */
  obstacle?: Failure
  /** New categories and accounts of the same package that the server has to have before. */
  after: ChainVerdict[]
}
