import { beforeEach, expect, test } from 'vitest'
import { Failure } from '@/base/failure'
import { mutate } from '../changes/mutate'
import { cacheRevisionKey, entryCacheKey, observedKey } from '../store/meta-keys'
import type { LocalStore } from '../store/store'
import { BOOK, change, contents, openLedger, record } from '../store/test-ledger'
import { cacheEntryRows, cacheRows, setCursor } from './server-mirror'

let store: LocalStore

beforeEach(() => {
  store = openLedger()
})

const listed = (id: string, version: number, fields = {}) => record({ id, version, amount: 1, ...fields })
const versions = async () =>
  Object.fromEntries((await contents(store)).rows.map((row) => [row.id, [row.version, row.sync_status]]))

test('a list brings rows in, and never an older state', async () => {
  await cacheRows(store, BOOK, [listed('a', 2), listed('b', 1)])
  await cacheRows(store, BOOK, [listed('a', 1), listed('b', 2)])
  expect(await versions()).toEqual({ a: [2, 'synced'], b: [2, 'synced'] })
  const { meta } = await contents(store)
  expect(meta[cacheRevisionKey(BOOK)]).toBe(2)
  expect(meta[observedKey(BOOK, 'a')]).toBe(0)
})

test('a list leaves alone what waits to be sent', async () => {
  await cacheRows(store, BOOK, [listed('a', 1), listed('b', 1)])
  await mutate(store, change('UPDATE', { id: 'a', notes: '我的' }))
  await mutate(store, change('DELETE', { id: 'b', version: 1 }))
  await cacheRows(store, BOOK, [listed('a', 7), listed('b', 7)])
  expect(await versions()).toEqual({ a: [2, 'pending'] })
})

test('a row that was seen leaving does not come back by an old list', async () => {
  await cacheRows(store, BOOK, [listed('a', 1)])
  await cacheRows(store, BOOK, [listed('a', 2, { is_deleted: 1 })])
  await cacheRows(store, BOOK, [listed('a', 2)])
  expect(await versions()).toEqual({})
})

test.each([
  ['', [], '缺少账本标识'],
  [BOOK, [listed('a', 1, { book_id: 'other' })], '缓存包含其他账本流水'],
  [BOOK, [listed('a', 1), listed('a', 2)], '缓存包含重复流水编号'],
])('a list for %o that is not right is not taken: %o', async (book, rows, message) => {
  await expect(cacheRows(store, book, rows)).rejects.toThrow(message)
  expect(await versions()).toEqual({})
})

const switched = () => {
  throw new Failure('账本已切换，取消旧资料响应')
}

test('a list of categories counts only when it is newer than what stands here', async () => {
  const take = (name: string, revision: number, seq?: number, guard = () => {}) =>
    cacheEntryRows(store, BOOK, 'category', [{ id: 'c', name, type: 'EXPENSE' }], revision, guard, seq)
  expect(await take('一', 0)).toBe(true)
  expect(await take('二', 1, 5)).toBe(true)
  expect(await take('旧', 1, 6)).toBe(false)
  expect(await take('旧', 2, 4)).toBe(false)
  expect(await take('旧', 2)).toBe(false)

  const { metaToken } = await contents(store)
  expect(await take('二', 2, 5)).toBe(true)
  await expect(take('三', 2, 6, switched)).rejects.toThrow('账本已切换')
  const after = await contents(store)
  expect(after.metaToken).toBe(metaToken)
  expect(after.meta[entryCacheKey(BOOK, 'category')]).toMatchObject({
    rows: [{ name: '二', book_id: BOOK }],
    revision: 2,
    observed_seq: 5,
  })
})

test('the first list is no older than what the device has passed over', async () => {
  await setCursor(store, BOOK, 5)
  const take = (revision: number, seq: number) =>
    cacheEntryRows(store, BOOK, 'account', [{ id: 'a', name: '现金' }], revision, () => {}, seq)
  expect(await take(0, 4)).toBe(false)
  expect(await take(0, 5)).toBe(true)
})
