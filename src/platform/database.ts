import { Failure } from '@/base/failure'
import { abort, answerTo, endOf, failTransactionsOn } from './database-work'
import { announce } from './events'

// What all our databases have in common: how they are opened, and what one transaction promises.

export interface ObjectStore {
  /** Without one, each record is put under a key of its own. */
  keyPath?: string | string[]
  indexes?: Record<string, string | string[]>
  /** The indexes in which no value may stand twice. */
  unique?: string[]
}

interface Opening {
  /** Without one the database is opened as it is, which leaves the pages that use it alone. */
  version?: number
  upgrade: (database: IDBDatabase, transaction: IDBTransaction) => void
  /** What the person reads while another page holds on to an older version. */
  blocked?: string
  /** The connection has ended, and not by `close()`. */
  onClosed?: () => void
}

/**
 * A small database for one purpose, made when it is first used. Each work opens it, has a transaction over all of it, and
 * closes it again.
 *
 *   const notes = smallDatabase('notes', { pages: { keyPath: 'id' } })
 *   const page = await notes('readonly', (transaction) => answer(transaction.objectStore('pages').get(id)))
 */
export function smallDatabase(name: string, stores: Record<string, ObjectStore>) {
  const upgrade: Opening['upgrade'] = (database, transaction) => addStores(database, transaction, stores)

  return async <T>(mode: 'readonly' | 'readwrite', work: (transaction: IDBTransaction) => Promise<T> | T) => {
    const database = await openDatabase(name, { version: 1, upgrade })
    try {
      return await inTransaction(database, Object.keys(stores), mode, work)
    } finally {
      database.close()
    }
  }
}

/** Opens a database, and lets go of it as soon as another page wants to change or delete it. */
export async function openDatabase(
  name: string,
  { version, upgrade, blocked = '请关闭其他旧版本标签页后重试', onClosed }: Opening,
): Promise<IDBDatabase> {
  const request = indexedDB.open(name, version)
  return answerTo<IDBDatabase>(request, (resolve, fail) => {
    let isBlocked = false
    request.onupgradeneeded = () => upgrade(request.result, request.transaction!)
    request.onerror = () => {
      noteLoss(request.error)
      fail(inWords(request.error))
    }
    request.onblocked = () => {
      isBlocked = true
      fail(new Failure(blocked))
    }
    request.onsuccess = () => {
      const database = request.result
      if (isBlocked) return database.close()
      // On a full device Chromium closes the database, and forgets the transactions that begin at that moment.
      database.onclose = () => {
        onClosed?.()
        failTransactionsOn(database, new Failure(PERHAPS_FULL))
        tryAgain(name)
      }
      database.onversionchange = () => {
        database.close()
        onClosed?.()
      }
      resolve(database)
    }
  })
}

/**
 * An iPhone can take the databases away from a page that was in the background. They come back only with a new page, which
 * is for the application to load: see `storage:lost`.
 */
function noteLoss(error: unknown) {
  if (isLost(error)) announce('storage:lost')
}

/** Whether a database that was closed can be opened again tells whether the page still has any. */
function tryAgain(name: string) {
  const request = indexedDB.open(name)
  request.onupgradeneeded = () => abort(request)
  request.onsuccess = () => request.result.close()
  request.onerror = () => noteLoss(request.error)
}

/** As it is, or nothing: nothing is made where nothing was. */
export async function openExistingDatabase(name: string, blocked?: string): Promise<IDBDatabase | undefined> {
  let isNew = false
  const upgrade = (_: IDBDatabase, transaction: IDBTransaction) => {
    isNew = true
    transaction.abort()
  }
  try {
    return await openDatabase(name, { upgrade, blocked })
  } catch (error) {
    if (isNew) return undefined
    throw error
  }
}

/** Adds whatever an older database lacks. What it holds stays as it is. */
export function addStores(
  database: IDBDatabase,
  transaction: IDBTransaction,
  stores: Record<string, ObjectStore>,
) {
  for (const [name, { keyPath, indexes = {}, unique = [] }] of Object.entries(stores)) {
    const exists = database.objectStoreNames.contains(name)
    const store = exists ? transaction.objectStore(name) : database.createObjectStore(name, { keyPath })
    for (const [index, path] of Object.entries(indexes)) {
      if (store.indexNames.contains(index)) continue
      store.createIndex(index, path, { unique: unique.includes(index) })
    }
  }
}

/**
 * Runs `work` in one transaction, and gives its result once everything is on the disk: all of it lands, or nothing.
 * `work` may wait for answers of this transaction only: any other wait would end it.
 */
export async function inTransaction<T>(
  database: IDBDatabase,
  stores: string[],
  mode: 'readonly' | 'readwrite',
  work: (transaction: IDBTransaction) => Promise<T> | T,
): Promise<T> {
  const transaction = begin(database, stores, mode)
  const end = endOf(transaction)
  const result = carryOut(transaction, end, work)
  try {
    // A read that the browser has forgotten to answer fails with its transaction.
    return await Promise.race([result, end.then(() => result)])
  } catch (error) {
    throw inWords(error)
  }
}

async function carryOut<T>(
  transaction: IDBTransaction,
  end: Promise<void>,
  work: (transaction: IDBTransaction) => Promise<T> | T,
): Promise<T> {
  try {
    const result = await work(transaction)
    // Whoever reads has all the answers, and need not wait for the end.
    if (transaction.mode === 'readonly') return result
    // Without this the database would first report every write, and only then begin to save.
    transaction.commit()
    await end
    return result
  } catch (error) {
    abort(transaction)
    // Once a write has failed, every later request fails with an echo of the abort; the end holds the reason.
    if (isNamed(error, 'AbortError')) await end
    throw error
  }
}

/** Turns a database request into a promise. When nobody waits for it any more, its failure is the transaction's alone. */
export function answer<T>(request: IDBRequest<T>): Promise<T> {
  const result = new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
  result.catch(() => {})
  return result
}

function begin(database: IDBDatabase, stores: string[], mode: IDBTransactionMode): IDBTransaction {
  if (mode === 'readonly') return database.transaction(stores, mode)
  try {
    return database.transaction(stores, mode, { durability: 'strict' })
  } catch (error) {
    if (!(error instanceof TypeError)) throw error
    return database.transaction(stores, mode)
  }
}

const PERHAPS_FULL = '这次没有保存，本机存储空间可能已满。请清理后重试。'
const LOST = '浏览器断开了本机账本，这次可能没有保存。请关闭应用再打开，核对后再记。'

/** A full device is the one failure of the database that its owner can mend. */
function inWords(error: unknown) {
  if (isNamed(error, 'QuotaExceededError')) {
    return new Failure('本机存储空间不足，这次没有保存。请清理后重试。', { cause: error })
  }
  if (!isNamed(error, 'UnknownError')) return error
  return new Failure(isLost(error) ? LOST : PERHAPS_FULL, { cause: error })
}

/** WebKit has no name of its own for it, and says it in two ways. */
const isLost = (error: unknown) =>
  isNamed(error, 'UnknownError') && /indexed database server/i.test((error as DOMException).message)

const isNamed = (error: unknown, name: string) => error instanceof DOMException && error.name === name
