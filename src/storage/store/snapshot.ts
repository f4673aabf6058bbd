import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionRow } from '@/ledger/types'
import { inPieces } from './chunks'
import { joined } from './pages'
import type { MetaRecord, StoreName } from './schema'
import type { LocalStore } from './store'
import type { RowKey, StoreTransaction } from './store-transaction'

export interface StoreSnapshot extends MetaSnapshot {
  rows: TransactionRow[]
  outbox: OutboxEvent[]
}

interface MetaSnapshot {
  meta: MetaRecord[]
  /** False when `meta` and `metaDeleted` name only what changed since the token that the reader knew. */
  metaComplete: boolean
  metaDeleted: string[]
  metaToken: string | undefined
}

const LEDGER: StoreName[] = ['transactions', 'outbox', 'meta']
const LONGEST_PAGE = 500

/** Reads the whole ledger. With `onRowsPage` the rows go there, page by page, and `rows` stays empty. */
export function snapshot(
  store: LocalStore,
  onlyHeld = false,
  onRowsPage?: (rows: TransactionRow[]) => void,
): Promise<StoreSnapshot> {
  return store.trackedTransaction(LEDGER, 'readonly', async (transaction) => {
    const [rows, outbox, meta] = await Promise.all([
      onRowsPage ? handOver(transaction, onRowsPage) : transaction.all('transactions'),
      joined(transaction.pages('outbox')),
      readMeta(transaction, onlyHeld),
    ])
    return { rows, outbox, ...meta }
  })
}

/**
 * Reads the named rows and events, or all events when none are named, and what changed in `meta` since a token. After a
 * write of this page, which names what it touched, that may have been read already.
 */
export async function snapshotSlice(
  store: LocalStore,
  rowKeys: RowKey[],
  syncIds?: string[],
  onlyHeld = false,
  knownToken?: string,
): Promise<StoreSnapshot> {
  const left = store.takeLeft()
  if (left && onlyHeld && knownToken && left.head.previous === knownToken) {
    const { rows, outbox, meta, head } = left
    return {
      rows: rows.filter(isPresent),
      outbox: outbox.filter(isPresent),
      ...changedMeta(head.keys!, meta, head.token),
    }
  }
  return store.trackedTransaction(LEDGER, 'readonly', async (transaction) => {
    const [rows, outbox, meta] = await Promise.all([
      inPieces(rowKeys, (key) => transaction.get('transactions', key)),
      syncIds ? inPieces(syncIds, (id) => transaction.get('outbox', id)) : transaction.all('outbox'),
      readMeta(transaction, onlyHeld, knownToken),
    ])
    return { rows: rows.filter(isPresent), outbox: outbox.filter(isPresent), ...meta }
  })
}

/** One page of a book's rows in the order of their ids; `next_id` is where the next page begins. */
export function transactionPage(
  store: LocalStore,
  bookId: string,
  afterId = '',
  limit = LONGEST_PAGE,
): Promise<{ rows: TransactionRow[]; next_id: string | null }> {
  if (!bookId || !Number.isInteger(limit) || limit < 1 || limit > LONGEST_PAGE) {
    return Promise.reject(new Failure('分页参数无效'))
  }
  return store.trackedTransaction(['transactions'], 'readonly', async (transaction) => {
    const found = await transaction.all('transactions', bookRange(bookId, afterId), limit + 1)
    const rows = found.slice(0, limit)
    return { rows, next_id: found.length > limit ? rows.at(-1)!.id : null }
  })
}

/** The keys of a book's rows, from behind an id on. */
export const bookRange = (bookId: string, afterId = '') =>
  IDBKeyRange.bound([bookId, afterId], [bookId, '\uffff'], true)

async function handOver(transaction: StoreTransaction, onRowsPage: (rows: TransactionRow[]) => void) {
  for await (const page of transaction.pages('transactions')) onRowsPage(page)
  return []
}

async function readMeta(
  transaction: StoreTransaction,
  onlyHeld: boolean,
  knownToken?: string,
): Promise<MetaSnapshot> {
  const head = await transaction.meta.head()
  const metaToken = head?.token
  if (onlyHeld && knownToken) {
    const changed = knownToken === metaToken ? [] : knownToken === head?.previous ? head.keys : null
    if (changed) {
      const records = await inPieces(changed, (key) => transaction.meta.record(key))
      return changedMeta(changed, records, metaToken)
    }
  }
  const meta = await transaction.meta.everything(onlyHeld)
  return { meta, metaComplete: true, metaDeleted: [], metaToken }
}

const changedMeta = (
  keys: string[],
  records: (MetaRecord | undefined)[],
  metaToken?: string,
): MetaSnapshot => ({
  meta: records.filter(isPresent),
  metaComplete: false,
  metaDeleted: keys.filter((_, index) => !records[index]),
  metaToken,
})

const isPresent = <T>(record: T | undefined): record is T => record !== undefined
