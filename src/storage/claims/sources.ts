import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { sourceTransactionId, type RecordSource } from '@/ledger/record-sources'
import type { TransactionRow } from '@/ledger/types'
import { sourceKey, type MetaKey } from '../store/meta-keys'
import type { MetaRecord } from '../store/schema'

/** Proves that a plan or a payment notice has had its record made. */
export interface SourceReceipt extends MetaRecord {
  value: TransactionRow
}

const REFERENCES: Record<RecordSource['type'], RegExp> = {
  SCHEDULED: /^schedule:[0-9a-f]{64}$/,
  AUTOMATION_NOTIFICATION: /^notification:[0-9a-f]{64}$/,
}

/** Where the receipt of an automatic record lies. One made by hand has none. */
export function sourceReceiptKey(row: TransactionRow): MetaKey<TransactionRow> | undefined {
  const { source_type, source_ref } = row
  if (!source_type || source_type === 'MANUAL') {
    if (source_ref) throw new Failure('手工账目带有未知来源凭据')
    return undefined
  }
  const reference = Object.hasOwn(REFERENCES, source_type) && REFERENCES[source_type as RecordSource['type']]
  if (!reference || !reference.test(source_ref ?? '')) throw new Failure('自动来源类型或去重编号无效')
  return sourceKey(row)
}

/** Accepts the receipts when each automatic record that the events make has its own, and none is left over. */
export async function verifySourceReceipts(
  events: Pick<OutboxEvent<'transaction'>, 'action' | 'payload'>[],
  receipts: SourceReceipt[],
) {
  const byKey = new Map(receipts.map((receipt) => [receipt.key, receipt.value]))
  const proven = new Set<string>()
  for (const { action, payload } of events) {
    const key = action === 'CREATE' && sourceReceiptKey(payload)
    if (!key) continue
    if (proven.has(key) || !(await isReceiptOf(payload, byKey.get(key)))) {
      throw new Failure('自动来源去重凭据缺失、重复或与原请求不一致')
    }
    proven.add(key)
  }
  if (receipts.length !== proven.size) throw new Failure('自动来源凭据包含无关记录')
}

/** Where another device was first, the receipt holds the record as that one had left it: only its origin has to agree. */
async function isReceiptOf(row: TransactionRow, receipt?: TransactionRow): Promise<boolean> {
  const source = { type: row.source_type, ref: row.source_ref } as RecordSource
  return (
    receipt?.id === row.id &&
    sourceKey(receipt) === sourceKey(row) &&
    row.id === (await sourceTransactionId(row.book_id, source))
  )
}
