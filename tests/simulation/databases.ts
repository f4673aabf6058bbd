import { forceCloseDatabase } from 'fake-indexeddb'

/** What a browser does to a write for which there is no room on the disk. */
export type Loss = (database: IDBDatabase, write: IDBTransaction) => void

/** As it should be. */
const abort: Loss = (_, write) => write.abort()

/** The browser closes the database. Each request fails in such words, and nobody hears how the write ends. */
const forget =
  (name: string): Loss =>
  (database, write) => {
    write.addEventListener('abort', (event) => event.stopImmediatePropagation())
    write.addEventListener(
      'error',
      ({ target }) => Object.assign(target!, { error: new DOMException('The disk is full.', name) }),
      true,
    )
    write.abort()
    // Its types ask for the class.
    forceCloseDatabase(database as never)
  }

export const LOSSES = [abort, forget('AbortError'), forget('UnknownError')]

/** The databases of a device as one page sees them. They can lose that page at any moment, and each write. */
export function openDatabases(databases: IDBFactory, findLoss: () => Loss | false) {
  const connections = new Set<IDBDatabase>()
  const transactions = new Set<IDBTransaction>()
  let isOpen = true

  function open(name: string, version: number) {
    const request = databases.open(name, version)
    request.addEventListener('success', (event) => {
      const database: IDBDatabase = request.result
      if (isOpen) return follow(database)
      database.close()
      event.stopImmediatePropagation()
    })
    return request
  }

  function follow(database: IDBDatabase) {
    connections.add(database)
    const begin = database.transaction.bind(database)
    database.transaction = (...terms) => {
      if (!isOpen) throw new Error('A closed page goes on working.')
      const transaction = begin(...terms)
      const end = () => transactions.delete(transaction)
      transactions.add(transaction)
      transaction.addEventListener('complete', end)
      transaction.addEventListener('abort', end)
      const loss = transaction.mode === 'readwrite' && findLoss()
      if (loss) queueMicrotask(() => loss(database, transaction))
      return transaction
    }
  }

  /** Nothing of what the page was writing stays, unless it was on its way to the disk. The page hears of neither. */
  function lose() {
    isOpen = false
    for (const transaction of transactions) {
      transaction.oncomplete = null
      transaction.onabort = null
      try {
        transaction.abort()
      } catch {
        // It is on its way.
      }
    }
    for (const database of connections) database.close()
  }

  return { open, lose }
}
