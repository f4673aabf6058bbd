/*
 * Checks what `LocalStore` promises when things go wrong: a failed body or request leaves nothing
 * behind, touched keys are gathered across writes and handed over once, and a connection that
 * closes or is outdated gives way to a new one. Most tests take a store from `openLedger`, act
 * through `transaction`, and then look at what stands in the ledger with `contents`. The upgrade
 * tests open the same database beside the store through the local `openDatabase`, so two
 * connections of different versions compete for it.
 */
import { expect, test } from 'vitest'
import { Failure } from '@/base/failure'
import { OUTBOX_SEQ } from './meta-keys'
import { DATABASE_VERSION } from './schema'
import { databaseName, LocalStore } from './store'
import type { StoreTransaction } from './store-transaction'
import { BOOK, contents, forgetTransactions, openLedger, record } from './test-ledger'

test.each(['', 'guest'])('nobody signed in (%o) has no ledger', (userId) => {
  expect(() => new LocalStore(userId)).toThrow('请登录后再使用离线账本')
})

test('whatever a failed operation wrote is gone, and the ledger goes on', async () => {
  const store = openLedger()
  const row = record()
  const refused = store.trackedTransaction(['transactions', 'meta'], 'readwrite', async (transaction) => {
    transaction.put('transactions', row)
    transaction.meta.set(OUTBOX_SEQ, 7)
    // Requests run in the order they were issued, so once this read answers, both writes have been
    // carried out. The throw therefore has to undo real changes, not requests still waiting.
    await transaction.meta.value(OUTBOX_SEQ)
    throw new Failure('不能这样')
  })
  await expect(refused).rejects.toThrow('不能这样')

  // This body throws nothing itself. The second `add` meets the key of the first, its request
  // fails, and that aborts the transaction, so the 8 in `meta` goes too.
  const twice = store.trackedTransaction(['transactions', 'meta'], 'readwrite', (transaction) => {
    transaction.meta.set(OUTBOX_SEQ, 8)
    transaction.add('transactions', row)
    transaction.add('transactions', row)
  })
  await expect(twice).rejects.toMatchObject({ name: 'ConstraintError' })
  expect(await contents(store)).toMatchObject({ rows: [], meta: {} })

  // `add` refuses an existing key, so its success shows once more that neither attempt above left
  // the row.
  await store.transaction(['transactions'], 'readwrite', (transaction) =>
    transaction.add('transactions', row),
  )
  expect((await contents(store)).rows).toEqual([row])
})

test('pages hear which rows and events a write has touched, and nothing of one that failed', async () => {
  const store = openLedger()
  const write = (body: (transaction: StoreTransaction) => void) =>
    store.transaction(['transactions', 'outbox', 'conflicts'], 'readwrite', body)
  await write((transaction) => {
    transaction.put('transactions', record({ id: 'saved' }))
    transaction.delete('transactions', [BOOK, 'deleted'])
    // Names 'saved' a second time. Keys are joined by their text and keep their first place, so
    // the result is saved, deleted and not saved, deleted, saved.
    transaction.delete('transactions', [BOOK, 'saved'])
  })
  // A mere lookup by key counts as touched, even when nothing is found.
  await write((transaction) => void transaction.get('outbox', 'settled elsewhere'))
  const refused = write((transaction) => {
    transaction.put('transactions', record({ id: 'refused' }))
    throw new Failure('不能这样')
  })
  await expect(refused).rejects.toThrow()
  const rows = [
    [BOOK, 'saved'],
    [BOOK, 'deleted'],
  ]
  expect(store.takeTouched()).toEqual({ row_keys: rows, sync_ids: ['settled elsewhere'] })
  // Taking empties the list. Two empty lists mean that nothing was touched, whereas missing lists,
  // as in the last expectation, stand for everything.
  expect(store.takeTouched()).toEqual({ row_keys: [], sync_ids: [] })

  // One write without lists outweighs all named keys: joined with the single row of the next
  // write, the answer is still `{}`.
  await write((transaction) => transaction.touchAll())
  await write((transaction) => transaction.put('transactions', record()))
  expect(store.takeTouched()).toEqual({})
})

test('a write that the browser forgets on a full device is told, and the next one finds new room', async () => {
  const store = openLedger()
  const database = await store.open()
  const remember = forgetTransactions()
  const forgotten = store.transaction(['transactions'], 'readwrite', (transaction) => {
    transaction.put('transactions', record())
    // Closing from code fires no `close` event, so the handler is called by hand, a turn later, as
    // if the browser had dropped the connection.
    database.close()
    setImmediate(() => database.onclose!(new Event('close')))
  })
  await expect(forgotten).rejects.toThrow('这次没有保存，本机存储空间可能已满。请清理后重试。')

  // The next write needs transactions that report their end again.
  remember()
  const row = record()
  await store.transaction(['transactions'], 'readwrite', (transaction) =>
    transaction.put('transactions', row),
  )
  // `close()` lets a running transaction finish, so the first row may be there as well; hence only
  // a check that the second is contained.
  expect((await contents(store)).rows).toContainEqual(row)
})

test('a ledger from an older version keeps its records and gains what it lacks', async () => {
  const userId = '张/三'
  const name = databaseName(userId)
  expect(name).toBe('CoinQuillLocalDB:u:%E5%BC%A0%2F%E4%B8%89')
  const old = await openDatabase(name, 2, (database) => {
    database.createObjectStore('transactions', { keyPath: ['book_id', 'id'] }).put(record({ id: 'old' }))
  })

  const store = new LocalStore(userId)
  // `old` holds version 2 open and does not listen for a version change, which blocks the upgrade.
  // The failed connection is forgotten, so the next operation can open anew once `old` is closed.
  await expect(store.open()).rejects.toThrow('请关闭其他旧版本标签页后重试')
  old.close()
  // The store made above has no index, so this query fails unless the upgrade added `book_batch`.
  const rows = await store.transaction(['transactions'], 'readonly', (transaction) =>
    transaction.allBy('transactions', 'book_batch', IDBKeyRange.lowerBound([])),
  )
  expect(rows).toEqual([])
  expect((await contents(store)).rows).toMatchObject([{ id: 'old' }])
})

test('a newer version in another tab gets the ledger; this one lets go', async () => {
  const store = openLedger()
  await store.open()
  // This resolves only after the store has closed its own connection. The store then has to
  // connect again, asks for the lower version, and gets the `VersionError`.
  const other = await openDatabase(databaseName(store.userId), DATABASE_VERSION + 1)
  other.close()
  await expect(store.open()).rejects.toMatchObject({ name: 'VersionError' })
})

function openDatabase(
  name: string,
  version: number,
  upgrade?: (database: IDBDatabase) => void,
): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(name, version)
    // Runs inside the upgrade transaction, the one place where stores can be created; records put
    // there land with it.
    request.onupgradeneeded = () => upgrade?.(request.result)
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}
