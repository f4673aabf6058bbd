/*
 * Opens an IndexedDB database with the application's schema and writes to chosen stores in one
 * strict transaction, so that a save can be timed without the layers above.
 */
import { upgradeDatabase } from '@/storage/store/schema'

/** A database with our tables, and nothing of ours around it. */
export function openBareDatabase() {
  return new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('bare', 1)
    request.onupgradeneeded = () => upgradeDatabase(request.result, request.transaction!)
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

export function writeBare(
  database: IDBDatabase,
  stores: string[],
  write: (...stores: IDBObjectStore[]) => void,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const transaction = database.transaction(stores, 'readwrite', { durability: 'strict' })
    // Success of a single put is not yet a commit; complete comes after all of them.
    transaction.oncomplete = () => resolve()
    transaction.onabort = () => reject(transaction.error)
    write(...stores.map((name) => transaction.objectStore(name)))
  })
}
