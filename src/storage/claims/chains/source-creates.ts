import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { RecordEvent } from '../../changes/outbox-order'
import type { SourceReceipt } from '../sources'
import type { ResumeChain } from './resume-chain'

/** The events that made the records, as far as their receipts have to come along. */
export function collectSourceCreates(
  _events: OutboxEvent[],
  _chains: Map<string, ResumeChain>,
  _receipts: SourceReceipt[],
): RecordEvent[] {
  throw new Failure('接续规则尚未写好')
}
