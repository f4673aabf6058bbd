import { deepEqual } from '@/ledger/deep-equal'
import { RecordIndexMap } from '@/ledger/record-index'
import { isDeletedRow } from '@/ledger/records'
import type { OutboxEvent, TransactionRow } from '@/ledger/types'
import { compareOutboxEvents, eventEntityIds } from './changes/outbox-order'
import { cursorKey } from './mirror/server-mirror'
import { snapshot, snapshotSlice, type RowKey, type StoreSnapshot } from './store/snapshot'
import type { LocalStore } from './store/store'

/** What a page holds of the local ledger, so that its screens read without waiting. */
export interface LedgerMemory {
  /** The live rows of every book, by `rowIndexKey`. Reading everything anew replaces the index. */
  rows: RecordIndexMap
  /** In sending order. A change replaces the list, see `perOutbox`. */
  outbox: OutboxEvent[]
  /** Values of `meta` by key, without what the server was seen to hold. */
  metadata: Map<string, any>
  /** Names the state of `meta` that was read last. */
  metadataToken?: string
}

export const rowIndexKey = (bookId: string, id: string) => `${bookId}:${id}`

export const emptyMemory = (): LedgerMemory => ({
  rows: new RecordIndexMap(),
  outbox: [],
  metadata: new Map(),
})

/** Reads everything. `check` is asked after each page of rows and may throw to stop. */
export async function readMemory(store: LocalStore, check: () => void): Promise<LedgerMemory> {
  const rows = new RecordIndexMap()
  const { outbox, meta, metaToken } = await snapshot(store, true, (page) => {
    check()
    holdRows(rows, page)
  })
  return {
    rows,
    outbox: [...outbox].sort(compareOutboxEvents),
    metadata: new Map(meta.map(({ key, value }) => [key, value])),
    metadataToken: metaToken,
  }
}

/** The rows that an event of a record touches. */
export const touchedRows = (event: OutboxEvent): RowKey[] =>
  event.entity_type === 'transaction' ? eventEntityIds(event).map((id) => [event.book_id, id]) : []

/**
 * Reads the named rows and events (all events when no list is given) and whatever changed in `meta`. Tells whether
 * there was anything new.
 */
export async function refreshMemory(
  memory: LedgerMemory,
  store: LocalStore,
  rowKeys: RowKey[],
  syncIds: string[] | undefined,
  check: () => void,
): Promise<boolean> {
  const slice = await snapshotSlice(store, rowKeys, syncIds, true, memory.metadataToken)
  check()
  // Another page has queued events of which this one has not heard yet.
  if (syncIds && !hasAllNewEvents(memory, slice)) {
    return refreshMemory(memory, store, rowKeys, undefined, check)
  }
  const unheard = syncIds ? [] : rowsOfUnheardChanges(memory, slice.outbox, rowKeys)
  if (unheard.length) return refreshMemory(memory, store, [...rowKeys, ...unheard], undefined, check)

  memory.metadataToken = slice.metaToken
  if (!rowKeys.length && syncIds?.length === 0 && holdsMetadata(memory.metadata, slice)) return false

  for (const [bookId, id] of rowKeys) memory.rows.delete(rowIndexKey(bookId, id))
  holdRows(memory.rows, slice.rows)

  if (syncIds?.length !== 0) {
    const read = new Set(syncIds)
    const others = syncIds ? memory.outbox.filter((event) => !read.has(event.sync_id)) : []
    memory.outbox = [...others, ...slice.outbox].sort(compareOutboxEvents)
  }

  if (slice.metaComplete) memory.metadata.clear()
  for (const key of slice.metaDeleted) memory.metadata.delete(key)
  for (const { key, value } of slice.meta) memory.metadata.set(key, value)
  return true
}

/** Computes something from the outbox once for each state of it. */
export function perOutbox<T>(compute: (outbox: OutboxEvent[]) => T) {
  const results = new WeakMap<OutboxEvent[], T>()
  return ({ outbox }: LedgerMemory): T => {
    if (!results.has(outbox)) results.set(outbox, compute(outbox))
    return results.get(outbox)!
  }
}

/** The last change of the server that this device has taken in. */
export const deltaCursor = (memory: LedgerMemory, bookId: string) =>
  Number(memory.metadata.get(cursorKey(bookId)) ?? 0)

/** The highest `local_seq` given out so far. The memory holds every event up to it that still waits. */
export const lastEventSeq = ({ metadata }: LedgerMemory): number => metadata.get('outbox_seq') ?? 0

/** The values of every `meta` key that begins with the prefix. */
export function metadataFamily(memory: LedgerMemory, prefix: string): any[] {
  const values = []
  for (const [key, value] of memory.metadata) if (key.startsWith(prefix)) values.push(value)
  return values
}

function holdRows(index: RecordIndexMap, rows: TransactionRow[]) {
  for (const row of rows) {
    if (row.id && !isDeletedRow(row)) index.set(rowIndexKey(row.book_id, row.id), row)
  }
}

/** What another page has changed when it queued events, or settled them, and has not told this one. */
function rowsOfUnheardChanges({ outbox }: LedgerMemory, stored: OutboxEvent[], read: RowKey[]): RowKey[] {
  const [held, present] = [idsOf(outbox), idsOf(stored)]
  const queued = stored.filter((event) => !held.has(event.sync_id))
  const settled = outbox.filter((event) => !present.has(event.sync_id))
  const known = new Set(read.map((key) => rowIndexKey(...key)))
  return [...queued, ...settled].flatMap(touchedRows).filter((key) => !known.has(rowIndexKey(...key)))
}

const idsOf = (events: OutboxEvent[]) => new Set(events.map((event) => event.sync_id))

function hasAllNewEvents(memory: LedgerMemory, { outbox, meta }: StoreSnapshot) {
  const known = lastEventSeq(memory)
  const latest = meta.find(({ key }) => key === 'outbox_seq')?.value ?? known
  return outbox.filter((event) => event.local_seq! > known).length === latest - known
}

function holdsMetadata(metadata: Map<string, any>, { meta, metaComplete, metaDeleted }: StoreSnapshot) {
  if (metaComplete ? meta.length !== metadata.size : metaDeleted.some((key) => metadata.has(key)))
    return false
  return meta.every(({ key, value }) => metadata.has(key) && deepEqual(metadata.get(key), value))
}
