import { Failure } from '@/base/failure'
import type { MetadataKind } from '@/ledger/types'
import type { DeltaChange } from '@/protocol/feed'
import { chunksOf } from '../store/chunks'
import { adjustmentLogKey, cursorKey, entryCacheKey, entryDraftKey } from '../store/meta-keys'
import type { EntryCache } from '../store/meta-values'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { changedState, isDeletion, isValidChange } from './delta-change'
import { layOverCheckpoint } from './lay-changes'
import { isLate, readMirrorRow, takeChange, writeMirrorRow } from './mirror-row'
import { putRemoteReview } from './remote-review'

const CHANGES_AT_ONCE = 100

/**
 * Takes in one page of the server's feed and moves the cursor to its end, or does neither. Gives the number of changes
 * that had an effect.
 */
export async function applyDelta(
  store: LocalStore,
  bookId: string,
  changes: DeltaChange[],
  latestSeq: number,
): Promise<number> {
  if (!bookId || !Number.isSafeInteger(latestSeq) || latestSeq < 0 || !Array.isArray(changes)) {
    throw new Failure('同步页面或游标无效')
  }
  if (!changes.every((change) => isValidChange(change, bookId, latestSeq))) {
    throw new Failure('增量数据无效，游标保持不变')
  }
  return store.trackedTransaction(
    ['transactions', 'conflicts', 'meta', 'outbox', 'remote_entities'],
    'readwrite',
    async (transaction) => {
      const cursor = (await transaction.meta.value(cursorKey(bookId))) ?? 0
      const news = changes.filter(({ seq }) => seq > cursor).sort((a, b) => a.seq - b.seq)
      let applied = 0
      for (const some of chunksOf(news, CHANGES_AT_ONCE)) {
        applied += await applyChanges(transaction, bookId, some)
      }
      // Another page may have taken in the others, and closed before it could say so: they are looked up all the same.
      const known = changes.filter(({ entity_type, seq }) => entity_type === 'transaction' && seq <= cursor)
      for (const { entity_id } of known) void transaction.get('transactions', [bookId, entity_id])
      await layOverCheckpoint(transaction, bookId, news, cursor, latestSeq)
      if (latestSeq > cursor) transaction.meta.set(cursorKey(bookId), latestSeq)
      return applied
    },
  )
}

async function applyChanges(transaction: StoreTransaction, bookId: string, changes: DeltaChange[]) {
  const records = changes.filter(({ entity_type }) => entity_type === 'transaction')
  const others = changes.filter(({ entity_type }) => entity_type !== 'transaction')
  for (const change of others) {
    transaction.put('remote_entities', { ...change, book_id: bookId })
    const isForgotten = change.entity_type === 'account_adjust' && isDeletion(change)
    if (isForgotten) transaction.meta.delete(adjustmentLogKey(bookId, change.entity_id))
  }
  const [applied] = await Promise.all([
    applyToRecords(transaction, bookId, records),
    applyToEntries(transaction, bookId, 'category', others),
    applyToEntries(transaction, bookId, 'account', others),
  ])
  return applied + others.length
}

async function applyToRecords(transaction: StoreTransaction, bookId: string, changes: DeltaChange[]) {
  const ids = [...new Set(changes.map(({ entity_id }) => entity_id))]
  const found = await Promise.all(ids.map((id) => readMirrorRow(transaction, bookId, id)))
  const rows = new Map(found.map((row) => [row.id, row]))
  let applied = 0
  for (const change of changes) {
    const row = rows.get(change.entity_id)!
    if (change.seq <= (row.observed?.value ?? 0)) continue
    // A waiting change is looked at later, when nobody could refuse the page any more.
    if (!isDeletion(change)) changedState(change)
    if (row.isWaiting) {
      putRemoteReview(transaction, bookId, change)
      continue
    }
    if (!isLate(row, change)) applied += 1
    rows.set(row.id, takeChange(row, change))
  }
  for (const row of found) {
    const changed = rows.get(row.id)!
    if (changed !== row) writeMirrorRow(transaction, changed)
  }
  return applied
}

async function applyToEntries(
  transaction: StoreTransaction,
  bookId: string,
  kind: MetadataKind,
  others: DeltaChange[],
) {
  const changes = others.filter(({ entity_type }) => entity_type === kind)
  if (!changes.length) return
  const key = entryCacheKey(bookId, kind)
  const draftKeys = changes.map(({ entity_id }) => entryDraftKey(bookId, kind, entity_id))
  const [stored, drafts] = await Promise.all([
    transaction.meta.value(key),
    Promise.all(draftKeys.map((draftKey) => transaction.meta.value(draftKey))),
  ])
  const cache = changes.reduce((list, change) => takeEntry(list, change, bookId), stored)
  if (cache && cache !== stored) transaction.meta.set(key, cache)
  for (const [index, { client_mutation_id }] of changes.entries()) {
    const id = drafts[index]?.sync_id
    // The server's list now holds what the draft stood for, or what has become of that since.
    const isSettled = id && (id === client_mutation_id || !(await transaction.get('outbox', id)))
    if (isSettled) transaction.meta.delete(draftKeys[index]!)
  }
}

function takeEntry(cache: EntryCache | undefined, change: DeltaChange, bookId: string) {
  const { rows = [], revision = 0, observed_seq = 0 } = cache ?? {}
  const { seq, entity_id: id } = change
  if (seq <= observed_seq) return cache
  const others = rows.filter((row) => row.id !== id)
  const entry = isDeletion(change) ? [] : [{ ...changedState(change), id, book_id: bookId }]
  return { rows: [...others, ...entry], revision: revision + 1, observed_seq: seq }
}
