import { allInPages } from './pages'
import { answer } from './request'
import { META_CHANGES, type MetaChangeHead, type MetaRecord } from './schema'

/** Enough for one push of transfers. Beyond that the next reader reads everything. */
const MOST_NOTED_KEYS = 2000
const OBSERVED = 'observed:'

/**
 * The only road to `meta`. It notes which keys a transaction changed, so that a session re-reads those alone.
 * What the server was seen to hold (`observed:`) is one record a row, read only beside its row, and not noted.
 */
export class MetaTable {
  private readonly changed = new Set<string>()
  private readonly formerHead: Promise<MetaChangeHead | undefined> | undefined

  constructor(
    private readonly transaction: IDBTransaction,
    private readonly tracked: boolean,
  ) {
    const mayWrite = transaction.mode === 'readwrite' && transaction.objectStoreNames.contains('meta')
    // Read beside the operation's own first reads, so that its end need not wait for it.
    if (mayWrite) this.formerHead = this.head()
  }

  private get store() {
    return this.transaction.objectStore('meta')
  }

  record(key: string): Promise<MetaRecord | undefined> {
    return answer(this.store.get(key))
  }

  async value<T = any>(key: string): Promise<T | undefined> {
    return (await this.record(key))?.value
  }

  /** Every record whose key begins with the prefix. */
  family(prefix: string): Promise<MetaRecord[]> {
    return answer(this.store.getAll(familyRange(prefix)))
  }

  /** Every record from one key to another, both included. */
  between(first: string, last: string): Promise<MetaRecord[]> {
    return answer(this.store.getAll(IDBKeyRange.bound(first, last)))
  }

  keys(prefix: string): Promise<string[]> {
    return answer(this.store.getAllKeys(familyRange(prefix))) as Promise<string[]>
  }

  async everything(skipObserved = false): Promise<MetaRecord[]> {
    // The semicolon is the character after the colon.
    const ranges = skipObserved
      ? [IDBKeyRange.upperBound(OBSERVED, true), IDBKeyRange.lowerBound('observed;')]
      : [undefined]
    const parts = await Promise.all(ranges.map((range) => allInPages<MetaRecord>(this.store, range)))
    return parts.flat()
  }

  head(): Promise<MetaChangeHead | undefined> {
    return answer(this.transaction.objectStore(META_CHANGES).get('head'))
  }

  set(key: string, value: unknown) {
    this.put({ key, value })
  }

  put(record: MetaRecord) {
    this.note(record.key)
    this.store.put(record)
  }

  /** Like `put`, but an existing key undoes the transaction. */
  add(record: MetaRecord) {
    this.note(record.key)
    this.store.add(record)
  }

  delete(key: string) {
    this.note(key)
    this.store.delete(key)
  }

  private note(key: string) {
    if (!key.startsWith(OBSERVED)) this.changed.add(key)
  }

  /** Ends a transaction that may have written here. */
  async noteChanges() {
    if (!this.formerHead || (this.tracked && !this.changed.size)) return
    const former = await this.formerHead
    const noted = this.tracked && this.changed.size <= MOST_NOTED_KEYS
    const head: MetaChangeHead = {
      id: 'head',
      token: crypto.randomUUID(),
      previous: former?.token,
      keys: noted ? [...this.changed] : null,
    }
    this.transaction.objectStore(META_CHANGES).put(head)
  }
}

const familyRange = (prefix: string) => IDBKeyRange.bound(prefix, `${prefix}\uffff`)
