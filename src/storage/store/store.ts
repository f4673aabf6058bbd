import { Failure } from '@/base/failure'
import { inTransaction, openDatabase } from '@/platform/database'
import { DATABASE_VERSION, META_CHANGES, upgradeDatabase, type StoreName } from './schema'
import { StoreTransaction, type LeftState, type Touched } from './store-transaction'

type Mode = 'readonly' | 'readwrite'
type Body<T> = (transaction: StoreTransaction) => Promise<T> | T

/** The local ledger of one user. Every operation on it runs in one transaction: all of it lands, or nothing. */
export class LocalStore {
  private connection: Promise<IDBDatabase> | undefined
  private writes: { touched: Touched; left?: LeftState }[] = []
  private left: LeftState | undefined

  constructor(readonly userId: string) {
    if (!userId || userId === 'guest') throw new Failure('请登录后再使用离线账本')
  }

  open(): Promise<IDBDatabase> {
    this.connection ??= this.connect()
    return this.connection
  }

  private connect(): Promise<IDBDatabase> {
    const forget = () => {
      if (this.connection === connection) this.connection = undefined
    }
    const connection = openLedger(this.userId, forget)
    // A failed open is tried again by the next operation.
    connection.catch(forget)
    return connection
  }

  /** Runs `body` in one transaction that notes which `meta` keys it changed. */
  trackedTransaction<T>(stores: StoreName[], mode: Mode, body: Body<T>): Promise<T> {
    return this.transaction(stores, mode, body, true)
  }

  /**
   * Runs `body` in one transaction and gives its result once everything is on the disk. `body` may wait for reads of
   * this transaction only: any other wait would end it.
   */
  async transaction<T>(stores: StoreName[], mode: Mode, body: Body<T>, tracked = false): Promise<T> {
    const names = stores.includes('meta') ? [...stores, META_CHANGES] : stores
    const done = await inTransaction(await this.open(), names, mode, async (transaction) => {
      const scope = new StoreTransaction(transaction, tracked)
      const result = await body(scope)
      if (mode === 'readonly') return { result }
      const head = await scope.meta.noteChanges()
      const touched = joinTouched([scope.touched])
      const left = head && scope.readLeft(touched, head)
      left?.catch(() => {})
      return { result, touched, left }
    })
    if (done.touched) this.writes.push({ touched: done.touched, left: await done.left })
    return done.result
  }

  /** What the writes since the last call have touched. */
  takeTouched(): Touched {
    const writes = this.writes.splice(0)
    this.left = writes.length === 1 ? writes[0]!.left : undefined
    return joinTouched(writes.map(({ touched }) => touched))
  }

  /** What stands there now of all that `takeTouched` has just named, if that was read already. */
  takeLeft(): LeftState | undefined {
    const { left } = this
    this.left = undefined
    return left
  }

  async close() {
    const connection = this.connection
    this.connection = undefined
    await connection?.then(
      (database) => database.close(),
      () => {},
    )
  }
}

function joinTouched(writes: Touched[]): Touched {
  if (writes.some(({ row_keys }) => !row_keys)) return {}
  const rowKeys = writes.flatMap(({ row_keys = [] }) => row_keys)
  return {
    row_keys: [...new Map(rowKeys.map((key) => [key.join(':'), key])).values()],
    sync_ids: [...new Set(writes.flatMap(({ sync_ids = [] }) => sync_ids))],
  }
}

export const databaseName = (userId: string) => `CoinQuillLocalDB:u:${encodeURIComponent(userId)}`

async function openLedger(userId: string, onClosed: () => void): Promise<IDBDatabase> {
  if (typeof indexedDB === 'undefined') throw new Failure('此设备不支持 IndexedDB，账目尚未保存')
  return openDatabase(databaseName(userId), { version: DATABASE_VERSION, upgrade: upgradeDatabase, onClosed })
}
