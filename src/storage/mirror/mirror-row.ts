import type { ProjectionIntent } from '@/ledger/checkpoint'
import { isDeletedRow } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'
import type { DeltaChange } from '@/protocol/feed'
import { intentKey, observedKey } from '../store/meta-keys'
import type { MetaRecord } from '../store/schema'
import type { StoreTransaction } from '../store/store-transaction'
import { changedState, isDeletion } from './delta-change'

/** A record as it stands here, with what the device has seen of it on the server. */
export interface MirrorRow {
  book_id: string
  id: string
  /** Missing when the record is gone, or was never here. */
  local: TransactionRow | undefined
  observed: ObservedRecord | undefined
  /** A change made here waits to be sent: what the server says of the record must not overwrite it. */
  isWaiting: boolean
}

/** Outlives the record, so that no old list and no old change brings it back. */
export interface ObservedRecord {
  key: string
  /** The sequence of the last change seen; 0 when only lists were. */
  value: number
  row_version?: number
  /** The list that last held the record, counted by `cache_revision:`. */
  cache_revision?: number
  [field: string]: unknown
}

export async function readMirrorRow(
  transaction: StoreTransaction,
  bookId: string,
  id: string,
): Promise<MirrorRow> {
  const [local, observed] = await Promise.all([
    transaction.get('transactions', [bookId, id]),
    transaction.meta.record(observedKey(bookId, id)),
  ])
  const intent = local ? undefined : await transaction.meta.record(intentKey(bookId, 'transaction', id))
  return mirrorRow(bookId, id, local, observed, intent)
}

/** Reads the records whose ids lie between those of a sorted list, which is quicker than one after the other. */
export async function readMirrorRows(
  transaction: StoreTransaction,
  bookId: string,
  sortedIds: string[],
): Promise<MirrorRow[]> {
  const first = sortedIds[0]!
  const last = sortedIds.at(-1)!
  const [locals, observed, intents] = await Promise.all([
    transaction.all('transactions', IDBKeyRange.bound([bookId, first], [bookId, last])),
    transaction.meta.between(observedKey(bookId, first), observedKey(bookId, last)),
    transaction.meta.between(intentKey(bookId, 'transaction', first), intentKey(bookId, 'transaction', last)),
  ])
  const localById = new Map(locals.map((row) => [row.id, row]))
  const metaByKey = new Map([...observed, ...intents].map((record) => [record.key, record]))
  return sortedIds.map((id) =>
    mirrorRow(
      bookId,
      id,
      localById.get(id),
      metaByKey.get(observedKey(bookId, id)),
      metaByKey.get(intentKey(bookId, 'transaction', id)),
    ),
  )
}

function mirrorRow(
  bookId: string,
  id: string,
  local: TransactionRow | undefined,
  observed: MetaRecord | undefined,
  intentRecord: MetaRecord | undefined,
): MirrorRow {
  const intent: ProjectionIntent | undefined = intentRecord?.value
  // A changed record says itself that it waits; of a deleted one only the intent is left.
  const isWaiting = local
    ? local.sync_status === 'pending'
    : intent !== undefined && !intent.acked && !intent.rejected
  return { book_id: bookId, id, local, observed: observed as ObservedRecord | undefined, isWaiting }
}

/** The highest version seen, here or on the server. */
export const knownVersion = ({ local, observed }: MirrorRow) =>
  Math.max(local?.version ?? 0, observed?.row_version ?? 0)

/** Whether a newer state is known than the one that the change brings. A deletion without a version is never late. */
export function isLate(row: MirrorRow, change: DeltaChange): boolean {
  const version = change.payload?.version ?? (isDeletion(change) ? Infinity : 0)
  return version < knownVersion(row)
}

/** The record after a change of the server. A late change is only remembered. */
export function takeChange(row: MirrorRow, change: DeltaChange): MirrorRow {
  const { book_id, id } = row
  const isGone = isDeletion(change) || isDeletedRow(changedState(change))
  const late = isLate(row, change)
  const row_version = late ? knownVersion(row) : (change.payload?.version ?? knownVersion(row))
  const observed = { ...row.observed, key: observedKey(book_id, id), value: change.seq, row_version }
  if (late) return { ...row, observed }
  if (isGone) return { ...row, observed, local: undefined }
  return { ...row, observed, local: { ...row.local, ...change.payload, id, book_id, sync_status: 'synced' } }
}

export function writeMirrorRow(transaction: StoreTransaction, { book_id, id, local, observed }: MirrorRow) {
  if (local) transaction.put('transactions', local)
  else transaction.delete('transactions', [book_id, id])
  if (observed) transaction.meta.put(observed)
}
