import { Failure } from '@/base/failure'
import { abort, answerTo, endOf, failTransactionsOn } from '@/platform/database-work'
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
    const connection = openDatabase(this.userId, forget)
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
    try {
      const transaction = begin(await this.open(), stores, mode)
      const end = endOf(transaction)
      const result = this.run(transaction, end, body, tracked)
      // A read that the browser has forgotten to answer fails with its transaction.
      return await Promise.race([result, end.then(() => result)])
    } catch (error) {
      throw inWords(error)
    }
  }

  private async run<T>(transaction: IDBTransaction, end: Promise<void>, body: Body<T>, tracked: boolean) {
    try {
      const scope = new StoreTransaction(transaction, tracked)
      const result = await body(scope)
      // Whoever reads has all the answers, and need not wait for the end.
      if (transaction.mode === 'readonly') return result
      const head = await scope.meta.noteChanges()
      const touched = joinTouched([scope.touched])
      const left = head && scope.readLeft(touched, head)
      left?.catch(() => {})
      // Without this the database would first report every write, and only then begin to save.
      transaction.commit()
      await end
      this.writes.push({ touched, left: await left })
      return result
    } catch (error) {
      abort(transaction)
      // Once a write has failed, every later request fails with an echo of the abort; the end holds the reason.
      if (isNamed(error, 'AbortError')) await end
      throw error
    }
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

async function openDatabase(userId: string, closed: () => void): Promise<IDBDatabase> {
  if (typeof indexedDB === 'undefined') throw new Failure('此设备不支持 IndexedDB，账目尚未保存')
  const request = indexedDB.open(databaseName(userId), DATABASE_VERSION)
  return answerTo<IDBDatabase>(request, (resolve, fail) => {
    let blocked = false
    request.onupgradeneeded = () => upgradeDatabase(request.result, request.transaction!)
    request.onerror = () => fail(request.error ?? new Failure('本地账本打开失败'))
    request.onblocked = () => {
      blocked = true
      fail(new Failure('请关闭其他旧版本标签页后重试'))
    }
    request.onsuccess = () => {
      const database = request.result
      if (blocked) return database.close()
      // On a full device Chromium closes the database, and forgets the transactions that begin at that moment.
      database.onclose = () => {
        closed()
        failTransactionsOn(database, new Failure(PERHAPS_FULL))
      }
      database.onversionchange = () => {
        database.close()
        closed()
      }
      resolve(database)
    }
  })
}

function begin(database: IDBDatabase, stores: StoreName[], mode: Mode): IDBTransaction {
  const names = stores.includes('meta') ? [...stores, META_CHANGES] : stores
  if (mode === 'readonly') return database.transaction(names, mode)
  try {
    return database.transaction(names, mode, { durability: 'strict' })
  } catch (error) {
    if (!(error instanceof TypeError)) throw error
    return database.transaction(names, mode)
  }
}

const PERHAPS_FULL = '这次没有保存，本机存储空间可能已满。请清理后重试。'

/** A full device is the one failure of the database that its owner can mend. */
function inWords(error: unknown) {
  if (isNamed(error, 'QuotaExceededError')) {
    return new Failure('本机存储空间不足，这次没有保存。请清理后重试。', { cause: error })
  }
  return isNamed(error, 'UnknownError') ? new Failure(PERHAPS_FULL, { cause: error }) : error
}

const isNamed = (error: unknown, name: string) => error instanceof DOMException && error.name === name
