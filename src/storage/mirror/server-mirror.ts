import { deepEqual } from '@/base/deep-equal'
import { Failure } from '@/base/failure'
import { isDeletedRow } from '@/ledger/records'
import type { MetadataKind, TransactionRow } from '@/ledger/types'
import { chunksOf } from '../store/chunks'
import { bootstrapKey, cacheRevisionKey, cursorKey, entryCacheKey, observedKey } from '../store/meta-keys'
import type { EntryRow } from '../store/meta-values'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { knownVersion, readMirrorRow, type ObservedRecord } from './mirror-row'

const ROWS_AT_ONCE = 250

/** Takes in rows as the server listed them, except where a newer state or a waiting change stands here. */
export async function cacheRows(
  store: LocalStore,
  bookId: string,
  rows: TransactionRow[],
  wasDownloaded = true,
) {
  if (!bookId) throw new Failure('缺少账本标识')
  if (rows.some((row) => !row.id || (row.book_id && row.book_id !== bookId))) {
    throw new Failure('缓存包含其他账本流水')
  }
  if (new Set(rows.map((row) => row.id)).size < rows.length) throw new Failure('缓存包含重复流水编号')

  await store.trackedTransaction(['transactions', 'meta'], 'readwrite', async (transaction) => {
    const [revision = 0, download] = await Promise.all([
      transaction.meta.value(cacheRevisionKey(bookId)),
      transaction.meta.value(bootstrapKey(bookId)),
    ])
    // The feed does not tell again what was deleted before the download: an older list would bring it back.
    if (download?.completed && !wasDownloaded) return
    const downloading = download !== undefined && !download.completed
    const take = (row: TransactionRow) => takeListedRow(transaction, bookId, row, revision + 1, downloading)
    let hasNews = false
    for (const some of chunksOf(rows, ROWS_AT_ONCE)) {
      const taken = await Promise.all(some.map(take))
      hasNews ||= taken.includes(true)
    }
    if (hasNews) transaction.meta.set(cacheRevisionKey(bookId), revision + 1)
  })
}

/** Tells whether the list brought anything: what changes nothing is not written, since repairs compare all of `meta`. */
async function takeListedRow(
  transaction: StoreTransaction,
  bookId: string,
  listed: TransactionRow,
  revision: number,
  downloading: boolean,
): Promise<boolean> {
  const found = await readMirrorRow(transaction, bookId, listed.id)
  const { local, observed } = found
  const { version = 0 } = listed
  const isGone = isDeletedRow(listed)
  const wasSeenLeaving = !local && observed && !isGone
  if (found.isWaiting || version < knownVersion(found) || wasSeenLeaving) return false

  const row: TransactionRow = { ...listed, book_id: bookId, sync_status: listed.sync_status ?? 'synced' }
  const isKnown = observed?.row_version === version && (isGone ? !local : deepEqual(local, row))
  if (isKnown && !downloading) return false

  if (isGone) transaction.delete('transactions', [bookId, row.id])
  else transaction.put('transactions', row)
  const seen: ObservedRecord = {
    key: observedKey(bookId, row.id),
    value: observed?.value ?? 0,
    row_version: version,
    cache_revision: revision,
  }
  transaction.meta.put(seen)
  return true
}

/**
 * Takes in the server's list of categories or accounts, unless the one held here has changed since `revision`. Without a
 * sequence it is a copy, which does not count as the whole list.
 */
export async function cacheEntryRows(
  store: LocalStore,
  bookId: string,
  kind: MetadataKind,
  rows: EntryRow[],
  revision: number,
  guard: () => void,
  observedSeq?: number,
): Promise<boolean> {
  if (rows.some((row) => !row.id || (row.book_id && row.book_id !== bookId)))
    throw new Failure('资料账本不一致')

  return store.trackedTransaction(['meta'], 'readwrite', async (transaction) => {
    const key = entryCacheKey(bookId, kind)
    const [cache, cursor = 0] = await Promise.all([
      transaction.meta.value(key),
      transaction.meta.value(cursorKey(bookId)),
    ])
    guard()
    const knownSeq = cache?.observed_seq
    // The changes up to the cursor don't come again: a first list from before them would lack them for good.
    const isCurrent =
      observedSeq === undefined
        ? !knownSeq
        : Number.isSafeInteger(observedSeq) && observedSeq >= (knownSeq ?? cursor)
    if ((cache?.revision ?? 0) !== revision || !isCurrent) return false

    const received = rows.map((row) => ({ ...row, book_id: bookId }))
    const seq = observedSeq ?? knownSeq
    const isNews = seq !== knownSeq || !deepEqual(received, cache?.rows)
    if (isNews) transaction.meta.set(key, { rows: received, revision: revision + 1, observed_seq: seq })
    return true
  })
}

export async function setCursor(store: LocalStore, bookId: string, seq: number) {
  if (!bookId || !Number.isSafeInteger(seq) || seq < 0) throw new Failure('同步游标无效')
  await store.trackedTransaction(['meta'], 'readwrite', ({ meta }) => meta.set(cursorKey(bookId), seq))
}
