import { answer } from '@/platform/database'
import { LEFT_IN_STORE, type MetaKey } from './meta-keys'
import { joined, pagesOf } from './pages'
import { META_CHANGES, type MetaChangeHead, type MetaRecord } from './schema'

/** Enough for one push of transfers. Beyond that the next reader reads everything. */
const MOST_NOTED_KEYS = 2000

/**
 * The only road to `meta`. It notes which keys a transaction changed, so that a session re-reads those alone.
 * What no session holds is not noted.
 */
export class MetaTable {
  private readonly changed = new Set<string>()
  private isCounted = true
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

  async value<Value>(key: MetaKey<Value>): Promise<Value | undefined> {
    return (await this.record(key))?.value
  }

  /** The values under every key that begins with the prefix. */
  async family<Value>(prefix: MetaKey<Value>): Promise<Value[]> {
    const records: MetaRecord[] = await answer(this.store.getAll(familyRange(prefix)))
    return records.map(({ value }) => value)
  }

  /** Every record from one key to another, both included. */
  between(first: string, last: string): Promise<MetaRecord[]> {
    return answer(this.store.getAll(IDBKeyRange.bound(first, last)))
  }

  keys(prefix: string): Promise<string[]> {
    return answer(this.store.getAllKeys(familyRange(prefix))) as Promise<string[]>
  }

  /** All of it, or only what a session holds. */
  async everything(onlyHeld = false): Promise<MetaRecord[]> {
    const ranges = onlyHeld ? heldRanges() : [undefined]
    const parts = await Promise.all(ranges.map((range) => joined(pagesOf<MetaRecord>(this.store, range))))
    return parts.flat()
  }

  head(): Promise<MetaChangeHead | undefined> {
    return answer(this.transaction.objectStore(META_CHANGES).get('head'))
  }

  set<Value>(key: MetaKey<Value>, value: NoInfer<Value>) {
    this.put({ key, value })
  }

  /** Keeps the larger of two numbers. */
  async raise(key: MetaKey<number>, value: number) {
    this.set(key, Math.max(value, (await this.value(key)) ?? value))
  }

  /** Like `set`, but an existing key undoes the transaction. */
  add<Value>(key: MetaKey<Value>, value: NoInfer<Value>) {
    this.note(key)
    this.store.add({ key, value })
  }

  /** For records that hold more than a value. */
  put(record: MetaRecord) {
    this.note(record.key)
    this.store.put(record)
  }

  delete(key: string) {
    this.note(key)
    this.store.delete(key)
  }

  /** Everything under the prefix. Readers are not told which keys that were, and read all of `meta` again. */
  deleteFamily(prefix: string) {
    this.isCounted = false
    this.store.delete(familyRange(prefix))
  }

  private note(key: string) {
    if (!LEFT_IN_STORE.some((family) => key.startsWith(family))) this.changed.add(key)
  }

  /** Ends a transaction that may have written here. Gives what it has noted. */
  async noteChanges(): Promise<MetaChangeHead | undefined> {
    const counted = this.tracked && this.isCounted
    if (!this.formerHead || (counted && !this.changed.size)) return undefined
    const former = await this.formerHead
    const noted = counted && this.changed.size <= MOST_NOTED_KEYS
    const head: MetaChangeHead = {
      id: 'head',
      token: crypto.randomUUID(),
      previous: former?.token,
      keys: noted ? [...this.changed] : null,
    }
    this.transaction.objectStore(META_CHANGES).put(head)
    return head
  }
}

const familyRange = (prefix: string) => IDBKeyRange.bound(prefix, `${prefix}\uffff`)

/** The keys between the families that stay in the store. */
const heldRanges = () =>
  [...LEFT_IN_STORE, '\uffff'].map((next, index) => {
    const former = index ? `${LEFT_IN_STORE[index - 1]}\uffff` : ''
    return IDBKeyRange.bound(former, next, true, true)
  })
