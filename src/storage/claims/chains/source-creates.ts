import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { isAutomatic } from '@/ledger/record-sources'
import type { RecordEvent } from '../../changes/outbox-order'
import { sourceReceiptKey, type SourceReceipt } from '../sources'
import type { ResumeChain } from './resume-chain'

/**
 * The events that made the records of the chains, as far as the package tells of them. Of an automatic record that was
 * booked long ago only the receipt is left: its event is made up from that.
 */
export function collectSourceCreates(
  events: OutboxEvent[],
  chains: Map<string, ResumeChain>,
  receipts: SourceReceipt[],
): RecordEvent[] {
  return [...chains].flatMap(([id, { events: waiting }]) => {
    const first = waiting[0]!
    if (first.payload.type === 'TRANSFER') return []
    const isMaker = (event: OutboxEvent): event is RecordEvent =>
      event.entity_type === 'transaction' && event.action === 'CREATE' && event.payload.id === id
    const maker = events.find(isMaker)
    if (maker) return maker
    if (!isAutomatic(first.payload)) return []

    const key = sourceReceiptKey(first.payload)
    const receipt = receipts.find((other) => other.key === key)?.value
    if (receipt?.id !== id || sourceReceiptKey(receipt) !== key) {
      throw new Failure('已有自动流水缺少原始来源凭据，不能猜测去重状态')
    }
    return { ...first, action: 'CREATE' as const, payload: receipt }
  })
}
