/**
 * The databases of a device as one page sees them. They can lose that page at any moment, and a transaction for which there
 * is no room on the disk.
 */
export function openDatabases(databases: IDBFactory, isFull: () => boolean) {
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
      const forget = () => transactions.delete(transaction)
      transactions.add(transaction)
      transaction.addEventListener('complete', forget)
      transaction.addEventListener('abort', forget)
      if (transaction.mode === 'readwrite' && isFull()) queueMicrotask(() => transaction.abort())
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
