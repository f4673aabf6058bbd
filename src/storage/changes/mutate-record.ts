import { Failure } from '@/base/failure'
import { formatMinorUnits } from '@/ledger/money'
import { isAutomatic } from '@/ledger/record-sources'
import { normalizeTransaction } from '@/ledger/records'
import { mergeTagPatch } from '@/ledger/tags'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import { observedKey, sourceKey } from '../store/meta-keys'
import type { StoreTransaction } from '../store/store-transaction'
import { createTransfer, deleteTransfer, updateTransfer } from './mutate-transfer'
import type { RecordEvent } from './outbox-order'
import type { LeftRows } from './projection-intents'

/** Called inside the transaction that changes a record, with the row before the change; an error refuses it. */
export type EditHook = (
  transaction: StoreTransaction,
  event: RecordEvent,
  previous: TransactionRow,
) => Promise<void> | void

/**
 * Books a change of a record. A record that a plan or a payment notice had already made is not made again: the event is
 * marked `replayed` and gets the row that stands.
 */
export async function mutateRecord(
  transaction: StoreTransaction,
  event: RecordEvent,
  editHook?: EditHook,
): Promise<LeftRows> {
  const { action, book_id, payload } = event
  if (!payload.id || payload.book_id !== book_id) throw new Failure('本地保存未完成，请重试')
  event.intent ??= { ...payload }

  const isTransfer = payload.type === 'TRANSFER'
  if (action === 'CREATE') return isTransfer ? createTransfer(transaction, event) : create(transaction, event)
  if (action === 'UPDATE') return update(transaction, event, editHook)
  if (isTransfer && payload.batch_id) return deleteTransfer(transaction, event)
  transaction.delete('transactions', [book_id, payload.id])
  return new Map()
}

async function create(transaction: StoreTransaction, event: RecordEvent): Promise<LeftRows> {
  const { payload } = event
  const receiptKey = automaticSource(payload)
  const [stored, receipt, seen] = await Promise.all([
    transaction.get('transactions', [payload.book_id, payload.id]),
    receiptKey && transaction.meta.value(receiptKey),
    receiptKey && transaction.meta.record(observedKey(payload.book_id, payload.id)),
  ])
  if (receipt) return replay(event, receipt)
  // Another device had made it, and somebody has deleted it since.
  if (seen && !stored) return replay(event, payload)
  if (stored) {
    if (!receiptKey || automaticSource(stored) !== receiptKey) {
      throw new Failure('创建目标已存在，不能覆盖旧账目')
    }
    transaction.meta.add(receiptKey, stored)
    return replay(event, stored)
  }
  const { version = 1 } = payload
  event.payload = { ...payload, version }
  if (receiptKey) transaction.meta.add(receiptKey, event.payload)
  return putRow(transaction, event.payload, version)
}

async function update(
  transaction: StoreTransaction,
  event: RecordEvent,
  editHook?: EditHook,
): Promise<LeftRows> {
  const { payload: patch } = event
  const stored = await transaction.get('transactions', [patch.book_id, patch.id])
  if (!stored) throw new Failure('修改目标不存在')

  const version = stored.version ?? 1
  event.payload = normalizeTransaction({ ...mergePatch(stored, patch), version })
  if (stored.type === 'TRANSFER' && stored.batch_id) return updateTransfer(transaction, event, patch, stored)

  const left = putRow(transaction, event.payload, version + 1)
  await editHook?.(transaction, event, stored)
  return left
}

function mergePatch(stored: TransactionRow, patch: TransactionPayload): TransactionPayload {
  const merged = { ...stored, ...patch, ...mergeTagPatch(patch, stored) }
  if (patch.amount === undefined) {
    // The stored amount is a number, for display; only the minor units are exact.
    if (Number.isSafeInteger(stored.amount_minor)) {
      merged.amount = formatMinorUnits(stored.amount_minor!, stored.currency)
    }
  } else if (patch.amount_minor === undefined) {
    delete merged.amount_minor
  }
  return merged
}

function putRow(transaction: StoreTransaction, payload: TransactionPayload, version: number): LeftRows {
  const row = pendingRow(payload, version)
  transaction.put('transactions', row)
  return new Map([[row.id, row]])
}

/** The row that a change leaves here. */
export const pendingRow = (payload: TransactionPayload, version: number): TransactionRow => ({
  ...payload,
  amount: Number(payload.amount),
  version,
  sync_status: 'pending',
})

function replay(event: RecordEvent, row: TransactionRow): LeftRows {
  event.replayed = true
  event.payload = row
  return new Map()
}

/** Names what made the record, when that was a plan or a payment notice. */
const automaticSource = (row: TransactionRow) =>
  isAutomatic(row) && row.source_ref ? sourceKey(row) : undefined
