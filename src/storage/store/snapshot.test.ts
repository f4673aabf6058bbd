import { expect, test, vi } from 'vitest'
import { Failure } from '@/base/failure'
import type { MetaTable } from './meta-table'
import { snapshot, snapshotSlice, transactionPage } from './snapshot'
import { LocalStore } from './store'
import { BOOK, change, openLedger, record } from './test-ledger'

const changeMeta = (store: LocalStore, body: (meta: MetaTable) => void) =>
  store.trackedTransaction(['meta'], 'readwrite', (transaction) => body(transaction.meta))

const tokenOf = async (store: LocalStore) => (await snapshot(store)).metaToken

test('a reader gets only what changed since it last read', async () => {
  const store = openLedger()
  await changeMeta(store, (meta) => {
    meta.put({ key: 'entry:book:category', value: 1 })
    meta.put({ key: 'entry-draft:book:category:a', value: 1 })
    meta.put({ key: 'untouched', value: 1 })
  })
  const token = await tokenOf(store)
  const read = (known: string | undefined) => snapshotSlice(store, [], [], true, known)
  expect(await read(token)).toMatchObject({
    meta: [],
    metaComplete: false,
    metaDeleted: [],
    metaToken: token,
  })

  await changeMeta(store, (meta) => {
    meta.put({ key: 'entry:book:category', value: 2 })
    meta.delete('entry-draft:book:category:a')
  })
  expect(await read(token)).toMatchObject({
    meta: [{ key: 'entry:book:category', value: 2 }],
    metaComplete: false,
    metaDeleted: ['entry-draft:book:category:a'],
  })

  await changeMeta(store, (meta) => meta.put({ key: 'later', value: 1 }))
  const keys = (await read(token)).meta.map(({ key }) => key)
  expect(keys).toEqual(['entry:book:category', 'later', 'untouched'])
})

test('what grows with each record, payment and decision stays out of the reader’s way', async () => {
  const store = openLedger()
  const put = (...keys: string[]) =>
    changeMeta(store, (meta) => keys.forEach((key) => meta.put({ key, value: 1 })))
  const held = ['bootstrap:book', 'entry:book:account', 'seq:book', 'tags']
  await put(...held)
  const token = await tokenOf(store)
  const left = ['capture:book:a', 'capture-pending:book:a', 'observed:book:a', 'recovery_receipt:a']
  await put(...left, 'source:book:SCHEDULED:a')
  expect(await tokenOf(store)).toBe(token)
  expect((await snapshot(store, true)).meta.map(({ key }) => key)).toEqual(held)
  expect((await snapshot(store)).meta).toHaveLength(9)
})

test('too many changes, or changes nobody noted, are read in full', async () => {
  const store = openLedger()
  const first = await tokenOf(store)
  await changeMeta(store, (meta) => {
    for (let index = 0; index < 2001; index++) meta.put({ key: `key-${index}`, value: index })
  })
  const many = await snapshotSlice(store, [], [], true, first)
  expect(many).toMatchObject({ metaComplete: true })
  expect(many.meta).toHaveLength(2001)

  await store.transaction(['meta'], 'readwrite', () => {})
  expect(await snapshotSlice(store, [], [], true, many.metaToken)).toMatchObject({ metaComplete: true })
})

test('what a page has just written it need not read again, unless another one wrote in between', async () => {
  const store = openLedger()
  const save = async () => {
    const row = record()
    await store.trackedTransaction(['transactions', 'outbox', 'meta'], 'readwrite', (transaction) => {
      transaction.put('transactions', row)
      transaction.add('outbox', change('CREATE', row))
      transaction.meta.put({ key: 'kept', value: row.id })
      transaction.meta.delete('gone')
    })
    return store.takeTouched()
  }
  const token = await tokenOf(store)
  const { row_keys, sync_ids } = await save()
  const readings = vi.spyOn(store, 'trackedTransaction')
  const read = () => snapshotSlice(store, row_keys!, sync_ids, true, token)
  const known = await read()
  expect(readings).not.toHaveBeenCalled()
  expect(known).toMatchObject({ rows: [{}], outbox: [{}], meta: [{ key: 'kept' }], metaDeleted: ['gone'] })
  expect(await read()).toEqual(known)

  await changeMeta(new LocalStore(store.userId), (meta) => meta.put({ key: 'elsewhere', value: 1 }))
  const next = await save()
  const { meta } = await snapshotSlice(store, next.row_keys!, next.sync_ids, true, known.metaToken)
  expect(meta.map(({ key }) => key)).toContain('elsewhere')
})

test('a whole ledger arrives in pages of 1000 rows', async () => {
  const store = openLedger()
  const pages = async () => {
    const sizes: number[] = []
    await snapshot(store, true, (rows) => sizes.push(rows.length))
    return sizes
  }
  expect(await pages()).toEqual([0])
  await fill(store, 2000)
  expect(await pages()).toEqual([1000, 1000, 0])
  await expect(
    snapshot(store, true, () => {
      throw new Failure('账号已切换')
    }),
  ).rejects.toThrow('账号已切换')
})

test('a book is read page by page in the order of its ids', async () => {
  const store = openLedger()
  await fill(store, 5)
  await store.transaction(['transactions'], 'readwrite', (transaction) =>
    transaction.put('transactions', record({ book_id: 'book2', id: '00000' })),
  )
  const page = async (after?: string, limit?: number) => {
    const { rows, next_id } = await transactionPage(store, BOOK, after, limit)
    return [rows.map((row) => row.id), next_id]
  }
  expect(await page(undefined, 3)).toEqual([['00000', '00001', '00002'], '00002'])
  expect(await page('00002', 2)).toEqual([['00003', '00004'], null])
  await expect(transactionPage(store, BOOK, '', 501)).rejects.toThrow('分页参数无效')
})

function fill(store: LocalStore, count: number) {
  return store.transaction(['transactions'], 'readwrite', (transaction) => {
    for (let index = 0; index < count; index++) {
      transaction.put('transactions', record({ id: String(index).padStart(5, '0') }))
    }
  })
}
