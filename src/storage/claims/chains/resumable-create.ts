import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { isDeletedRow, normalizeTransaction } from '@/ledger/records'
import type { TransactionPayload } from '@/ledger/types'
import type { RecordEvent } from '../../changes/outbox-order'
import { sourceReceiptKey } from '../sources'
import { parseVoucherDigests } from '../vouchers'

const PLAIN_KINDS: unknown[] = [undefined, null, '', 'NORMAL', 'STANDARD']

/** Refuses what is no plain new income or expense. A lenient look lets batches, receipt items and any origin pass. */
export function assertResumableCreate(
  event: OutboxEvent,
  bookId: string,
  currency: string,
  isLenient = false,
) {
  if (!isPlainCreate(event, bookId, currency) || (!isLenient && isPartOfMore(event.payload))) {
    throw new Failure('仅接续有明确顺序的普通收支，其他操作保留核对')
  }
  const { payload } = event
  if (!isLenient) sourceReceiptKey(payload)
  parseVoucherDigests(payload)
  if (normalizeTransaction(payload).amount_minor !== payload.amount_minor) {
    throw new Failure('原操作缺少明确的最小单位金额')
  }
}

/** The event as if it made the record that it names, to look at what it says of it. */
export const asCreate = (event: OutboxEvent, payload: TransactionPayload): RecordEvent =>
  ({ ...event, action: 'CREATE', payload: { ...payload, version: 1 } }) as RecordEvent

/** Older builds could send changes that hold only under a condition. */
export const hasPlainMeaning = (payload: TransactionPayload) =>
  isCount(payload.version, 1) &&
  isCount(payload.version + 1, 2) &&
  !('expected_version' in payload) &&
  !('allow_create_on_update' in payload)

function isPlainCreate(event: OutboxEvent, bookId: string, currency: string): event is RecordEvent {
  const { sync_id, action, entity_type, state = 'PENDING', client_timestamp, local_seq } = event
  if (entity_type !== 'transaction' || action !== 'CREATE' || state !== 'PENDING') return false
  const { payload } = event
  return (
    isId(sync_id) &&
    isCount(client_timestamp, 0) &&
    isCount(local_seq, 1) &&
    event.book_id === bookId &&
    payload.book_id === bookId &&
    isId(payload.id) &&
    payload.version === 1 &&
    payload.currency === currency &&
    !isDeletedRow(payload) &&
    !payload.transfer &&
    isPlainRecord(payload)
  )
}

/** Whether the change concerns one income or expense, and nothing else. */
export const isPlainRecord = ({ type, related_ids, business_kind }: Partial<TransactionPayload>) =>
  (type === 'EXPENSE' || type === 'INCOME') && !related_ids && PLAIN_KINDS.includes(business_kind)

const isPartOfMore = ({ batch_id, receipt_item_id }: Partial<TransactionPayload>) =>
  Boolean(batch_id || receipt_item_id)

const isId = (text: unknown) => typeof text === 'string' && text.length > 0 && text.length <= 255

export const isCount = (number: unknown, least: number): number is number =>
  Number.isSafeInteger(number) && (number as number) >= least
