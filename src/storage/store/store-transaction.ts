import { MetaTable } from './meta-table'
import { pagesOf } from './pages'
import { answer } from './request'
import type { StoreName, StoreRecords } from './schema'

type Table = Exclude<StoreName, 'meta'>
type Query = IDBValidKey | IDBKeyRange

/**
 * One transaction on the local ledger, as the operations see it.
 *
 * A write needs no waiting: requests run in the order they were issued, a later read sees it, and a write that fails
 * undoes the whole transaction.
 */
export class StoreTransaction {
  readonly meta: MetaTable

  constructor(
    private readonly transaction: IDBTransaction,
    tracked: boolean,
  ) {
    this.meta = new MetaTable(transaction, tracked)
  }

  /** The object store itself, for walks with a cursor. */
  store(name: Table): IDBObjectStore {
    return this.transaction.objectStore(name)
  }

  get<Name extends Table>(name: Name, key: Query): Promise<StoreRecords[Name] | undefined> {
    return answer(this.store(name).get(key))
  }

  all<Name extends Table>(name: Name, range?: Query, count?: number): Promise<StoreRecords[Name][]> {
    return answer(this.store(name).getAll(range, count))
  }

  allBy<Name extends Table>(name: Name, index: string, key: Query): Promise<StoreRecords[Name][]> {
    return answer(this.store(name).index(index).getAll(key))
  }

  pages<Name extends Table>(name: Name, range?: IDBKeyRange, size?: number) {
    return pagesOf<StoreRecords[Name]>(this.store(name), range, size)
  }

  put<Name extends Table>(name: Name, record: StoreRecords[Name]) {
    this.store(name).put(record)
  }

  /** Like `put`, but an existing key undoes the transaction. */
  add<Name extends Table>(name: Name, record: StoreRecords[Name]) {
    this.store(name).add(record)
  }

  delete(name: Table, key: Query) {
    this.store(name).delete(key)
  }
}
