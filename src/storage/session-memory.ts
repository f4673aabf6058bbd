import { deepEqual } from '@/base/deep-equal'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { RecordIndexMap } from '@/ledger/record-index'
import { isDeletedRow } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'
import { compareOutboxEvents, eventEntityIds } from './changes/outbox-order'
import { cursorKey, OUTBOX_SEQ, type MetaKey } from './store/meta-keys'
import { snapshot, snapshotSlice, type StoreSnapshot } from './store/snapshot'
import type { LocalStore } from './store/store'
import type { RowKey, Touched } from './store/store-transaction'

/** What a page holds of the local ledger, so that its screens read without waiting. */
export interface LedgerMemory {
  /** The live rows of every book, by `rowIndexKey`. Reading everything anew replaces the index. */
  rows: RecordIndexMap
  /** In sending order. A change replaces the list, see `perOutbox`. */
  outbox: OutboxEvent[]
  /** Values of `meta` by key, without what the server was seen to hold. */
  metadata: HeldMetadata
  /** Names the state of `meta` that was read last. */
  metadataToken?: string
}

interface HeldMetadata extends Map<string, any> {
  get<Value>(key: MetaKey<Value>): Value | undefined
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

/** Reads the touched rows and events again, and whatever changed in `meta`. Tells whether there was anything new. */
export async function refreshMemory(
  memory: LedgerMemory,
  store: LocalStore,
  { row_keys: rowKeys = [], sync_ids: syncIds }: Touched,
  check: () => void,
): Promise<boolean> {
  const slice = await snapshotSlice(store, rowKeys, syncIds, true, memory.metadataToken)
  check()
  // Another page has queued events of which this one has not heard yet.
  if (syncIds && !hasAllNewEvents(memory, slice)) {
    return refreshMemory(memory, store, { row_keys: rowKeys }, check)
  }
  const named = syncIds && new Set(syncIds)
  const isRead = ({ sync_id }: OutboxEvent) => !named || named.has(sync_id)
  const unheard = rowsOfUnheardChanges(memory.outbox.filter(isRead), slice.outbox, rowKeys)
  const hasNewRows = takeRows(memory.rows, rowKeys, slice.rows)
  if (!hasNewRows && syncIds?.length === 0 && slice.metaToken === memory.metadataToken) return false

  if (syncIds?.length !== 0) {
    const others = memory.outbox.filter((event) => !isRead(event))
    memory.outbox = [...others, ...slice.outbox].sort(compareOutboxEvents)
  }

  memory.metadataToken = slice.metaToken
  if (slice.metaComplete) memory.metadata.clear()
  for (const key of slice.metaDeleted) memory.metadata.delete(key)
  for (const { key, value } of slice.meta) memory.metadata.set(key, value)
  if (unheard.length) await refreshMemory(memory, store, { row_keys: unheard, sync_ids: [] }, check)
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
  memory.metadata.get(cursorKey(bookId)) ?? 0

/** The highest `local_seq` given out so far. The memory holds every event up to it that still waits. */
export const lastEventSeq = ({ metadata }: LedgerMemory) => metadata.get(OUTBOX_SEQ) ?? 0

/** The values of every `meta` key that begins with the prefix. */
export function metadataFamily<Value>(memory: LedgerMemory, prefix: MetaKey<Value>): Value[] {
  const values: Value[] = []
  for (const [key, value] of memory.metadata) if (key.startsWith(prefix)) values.push(value)
  return values
}

function holdRows(index: Map<string, TransactionRow>, rows: TransactionRow[]) {
  for (const row of rows) {
    if (row.id && !isDeletedRow(row)) index.set(rowIndexKey(row.book_id, row.id), row)
  }
}

/** Holds the named rows as they are stored now, and tells whether any had changed. */
function takeRows(index: RecordIndexMap, named: RowKey[], stored: TransactionRow[]): boolean {
  const present = new Map<string, TransactionRow>()
  holdRows(present, stored)
  const changed = named
    .map((key) => rowIndexKey(...key))
    .filter((key) => !deepEqual(index.get(key), present.get(key)))
  for (const key of changed) {
    const row = present.get(key)
    if (row) index.set(key, row)
    else index.delete(key)
  }
  return changed.length > 0
}

/** What another page has changed when it queued events, or settled them, and has not told this one. */
function rowsOfUnheardChanges(held: OutboxEvent[], stored: OutboxEvent[], read: RowKey[]): RowKey[] {
  const [before, now] = [held, stored].map((events) => new Set(events.map(nameWithState)))
  const isChanged = (event: OutboxEvent) =>
    before!.has(nameWithState(event)) !== now!.has(nameWithState(event))
  const known = new Set(read.map((key) => rowIndexKey(...key)))
  const rows = [...held, ...stored].filter(isChanged).flatMap(rowsOf)
  return rows.filter((key) => !known.has(rowIndexKey(...key)))
}

const nameWithState = ({ sync_id, state }: OutboxEvent) => `${state}:${sync_id}`

const rowsOf = (event: OutboxEvent): RowKey[] =>
  event.entity_type === 'transaction' ? eventEntityIds(event).map((id) => [event.book_id, id]) : []

function hasAllNewEvents(memory: LedgerMemory, { outbox, meta }: StoreSnapshot) {
  const known = lastEventSeq(memory)
  const latest = meta.find(({ key }) => key === OUTBOX_SEQ)?.value ?? known
  return outbox.filter((event) => event.local_seq! > known).length === latest - known
}
