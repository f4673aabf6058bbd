import { Failure } from '@/base/failure'
import type { OutboxAction } from '@/ledger/outbox-event'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import { transactionFingerprint } from '@/storage/changes/fingerprints'
import type { RecordEvent } from '@/storage/changes/outbox-order'
import { replayTransactionChain } from '@/storage/claims/chains/record-chain'
import { asCreate, assertResumableCreate } from '@/storage/claims/chains/resumable-create'
import { replayWorkspaceTransfer } from './replay-transfer'

// A record can be changed when the package tells how it came to be: the server has it as it is, or the changes that the
// server has not confirmed lead to it.

export function assertProvenRecord(row: TransactionRow, events: RecordEvent[] | undefined, currency: string) {
  const { id, book_id } = row
  assertResumableCreate(asCreate(imagined('CREATE', row), row), book_id, currency, true)
  if (!events) {
    if (row.sync_status !== 'synced') throw new Failure('缺少原操作链或明确的已同步镜像')
    return
  }
  const [{ action, payload }] = events as [RecordEvent]
  const before = action === 'UPDATE' ? [payload] : []
  const last = replayTransactionChain(events, book_id, currency, before).get(id)?.row
  if (!last || !isSame(last, row)) throw new Failure('原操作链与最后流水不一致')
}

/** `formerRow` tells how a leg stood at a version before this one. */
export function assertProvenTransfer(
  row: TransactionRow,
  legs: TransactionRow[],
  events: RecordEvent[] | undefined,
  formerRow: (row: TransactionRow, version: number) => TransactionRow | undefined,
  currency: string,
) {
  if (!events) {
    if (legs.some(({ sync_status }) => sync_status !== 'synced')) {
      throw new Failure('缺少转账原操作或已同步镜像')
    }
    const related_ids = row.batch_id ? legs.map(({ id }) => id) : undefined
    replayWorkspaceTransfer([imagined('DELETE', { ...row, related_ids })], legs, row.book_id, currency)
    return
  }
  const [{ action, payload }] = events as [RecordEvent]
  const before = action === 'CREATE' ? [] : legs.map((leg) => formerRow(leg, payload.version!))
  if (!before.every((leg) => leg !== undefined)) {
    throw new Failure('缺少原转账操作之前的完整双腿镜像，原材料保留核对')
  }
  const last = replayWorkspaceTransfer(events, before, row.book_id, currency)
  const isProven = (leg: TransactionRow) => last.some((other) => other.id === leg.id && isSame(other, leg))
  if (last.length !== legs.length || !legs.every(isProven)) throw new Failure('转账原操作与最终双腿不一致')
}

/** A change that nobody has made, to see whether it would be accepted. */
const imagined = (action: OutboxAction, payload: TransactionPayload): RecordEvent => ({
  sync_id: 'imagined',
  action,
  entity_type: 'transaction',
  book_id: payload.book_id,
  payload,
  client_timestamp: 0,
  retry_count: 0,
  state: 'PENDING',
  local_seq: 1,
})

const isSame = (a: TransactionRow, b: TransactionRow) =>
  transactionFingerprint(a) === transactionFingerprint(b)
