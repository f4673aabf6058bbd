import { createTransaction } from '@/link/entries'
import { getActiveBookId } from '@/storage/active-book'
import { listOutbox } from '@/storage/outbox'
import { META_CHANGES, upgradeDatabase } from '@/storage/schema'
import { getActiveRow } from '@/storage/views'
import { compare } from './measure'

/** Saving one record until the views hold it, beside a bare transaction that writes the same records. */
export async function saveRecords(rounds: number) {
  const bare = await openBareDatabase()
  const input = { type: 'EXPENSE', amount: '12.50', trans_date: '2027-01-01', notes: '豆浆油条' } as const
  const { id } = await createTransaction(input)
  const row = getActiveRow(id)
  const event = listOutbox().at(-1)
  const book = getActiveBookId()

  const saveBare = () =>
    new Promise<void>((resolve, reject) => {
      const stores = ['transactions', 'outbox', 'meta', META_CHANGES]
      const transaction = bare.transaction(stores, 'readwrite', { durability: 'strict' })
      const next = crypto.randomUUID()
      transaction.objectStore('transactions').put({ ...row, id: next })
      transaction.objectStore('outbox').put({ ...event, sync_id: next })
      transaction.objectStore('meta').put({ key: 'outbox_seq', value: 1 })
      transaction
        .objectStore('meta')
        .put({ key: `projection-intent:${book}:transaction:${next}`, value: { row } })
      transaction
        .objectStore(META_CHANGES)
        .put({ id: 'head', token: next, previous: id, keys: ['outbox_seq', next] })
      transaction.oncomplete = () => resolve()
      transaction.onabort = () => reject(transaction.error)
    })

  return compare(rounds, () => createTransaction(input), saveBare)
}

function openBareDatabase() {
  return new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('bare', 1)
    request.onupgradeneeded = () => upgradeDatabase(request.result, request.transaction!)
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}
