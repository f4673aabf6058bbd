import { answer } from '@/platform/database'
import { MetaTable } from './meta-table'
import { keyOf, pagesOf } from './pages'
import type { MetaChangeHead, MetaRecord, StagingTable, StoreName, StoreRecords } from './schema'

export type RowKey = [bookId: string, id: string]

/** Names rows and events. A missing list stands for all of them. */
export interface Touched {
  row_keys?: RowKey[]
  sync_ids?: string[]
}

/** The rows, events and records of `meta` that a write touched, in the order of their keys. */
export interface LeftState {
  rows: (StoreRecords['transactions'] | undefined)[]
  outbox: (StoreRecords['outbox'] | undefined)[]
  meta: (MetaRecord | undefined)[]
  head: MetaChangeHead
}

/** More would hold up the page, and the end of the write. */
const MOST_READ_BACK = 50

type Table = Exclude<StoreName, 'meta'>
type Query = IDBValidKey | IDBKeyRange

/**
 * One transaction on the local ledger, as the operations see it: the only road to its tables.
 *
 * A write needs no waiting: requests run in the order they were issued, a later read sees it, and a write that fails
 * undoes the whole transaction.
 */
export class StoreTransaction {
  readonly meta: MetaTable
  /**
   * What pages have to read again after a write: the rows and events that were written, and those that were looked up
   * for it, since another page may have changed them and closed before it could say so.
   */
  touched: Touched = { row_keys: [], sync_ids: [] }

  constructor(
    private readonly transaction: IDBTransaction,
    tracked: boolean,
  ) {
    this.meta = new MetaTable(transaction, tracked)
  }

  get<Name extends Table>(name: Name, key: IDBValidKey): Promise<StoreRecords[Name] | undefined> {
    this.touch(name, key)
    return answer(this.table(name).get(key))
  }

  all<Name extends Table>(name: Name, range?: Query, count?: number): Promise<StoreRecords[Name][]> {
    return answer(this.table(name).getAll(range, count))
  }

  allBy<Name extends Table>(name: Name, index: string, key: Query): Promise<StoreRecords[Name][]> {
    return answer(this.table(name).index(index).getAll(key))
  }

  pages<Name extends Table>(name: Name, range?: IDBKeyRange, size?: number) {
    return pagesOf<StoreRecords[Name]>(this.table(name), range, size)
  }

  keys(name: Table, range: IDBKeyRange, count?: number): Promise<IDBValidKey[]> {
    return answer(this.table(name).getAllKeys(range, count))
  }

  count(name: Table, index?: string, key?: Query): Promise<number> {
    const table = this.table(name)
    return answer((index ? table.index(index) : table).count(key))
  }

  put<Name extends Table>(name: Name, record: StoreRecords[Name]) {
    const table = this.table(name)
    this.touch(name, keyOf(record, table))
    table.put(record)
  }

  /** Like `put`, but an existing key undoes the transaction. */
  add<Name extends Table>(name: Name, record: StoreRecords[Name]) {
    const table = this.table(name)
    this.touch(name, keyOf(record, table))
    table.add(record)
  }

  delete(name: Table, key: IDBValidKey) {
    this.touch(name, key)
    this.table(name).delete(key)
  }

  /** Gives the page a turn in the midst of many writes: only a request keeps the transaction open meanwhile. */
  async pause() {
    await answer(this.transaction.objectStore(this.transaction.objectStoreNames[0]!).getKey(''))
  }

  /** Only what no page holds in memory can go without being named. */
  deleteRange(name: StagingTable | 'remote_entities', range: IDBKeyRange) {
    this.table(name).delete(range)
  }

  deleteRows(range: IDBKeyRange) {
    this.table('transactions').delete(range)
    this.touchAll()
  }

  /** When much of a ledger has changed, pages are quicker to read all of it than row by row. */
  touchAll() {
    this.touched = {}
  }

  /**
   * What a small write leaves of all that it touched. The answers come before the write has ended, so that its page need
   * not read a second time.
   */
  async readLeft({ row_keys, sync_ids }: Touched, head: MetaChangeHead): Promise<LeftState | undefined> {
    if (!row_keys || !sync_ids || !head.keys) return undefined
    if (row_keys.length + sync_ids.length + head.keys.length > MOST_READ_BACK) return undefined
    const [rows, outbox, meta] = await Promise.all([
      Promise.all(row_keys.map((key) => this.get('transactions', key))),
      Promise.all(sync_ids.map((id) => this.get('outbox', id))),
      Promise.all(head.keys.map((key) => this.meta.record(key))),
    ])
    return { rows, outbox, meta, head }
  }

  private touch(name: Table, key: IDBValidKey) {
    if (name === 'transactions') this.touched.row_keys?.push(key as RowKey)
    if (name === 'outbox') this.touched.sync_ids?.push(key as string)
  }

  private table(name: Table): IDBObjectStore {
    return this.transaction.objectStore(name)
  }
}
