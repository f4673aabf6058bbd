import { beforeEach, expect, test } from 'vitest'
import { acknowledge } from '../changes/acknowledge'
import { mutate } from '../changes/mutate'
import { conflicts } from '../conflicts/reviews'
import { cursorKey, entryCacheKey, entryDraftKey, observedKey } from '../store/meta-keys'
import type { LocalStore } from '../store/store'
import { BOOK, change, contents, fed, openLedger, record } from '../store/test-ledger'
import { applyDelta } from './delta'

let store: LocalStore

beforeEach(() => {
  store = openLedger()
})

const rows = async () => (await contents(store)).rows.map((row) => [row.id, row.version, row.notes])
const cursor = async () => (await contents(store)).meta[cursorKey(BOOK)]

test('changes of the server arrive in their order, each once', async () => {
  const page = [
    fed(3, { id: 'a', version: 2, notes: '晚' }),
    fed(2, { id: 'b', version: 1, notes: '午' }),
    fed(1, { id: 'a', version: 1, notes: '早' }),
    fed(4, { id: 'b', version: 2 }, { action: 'delete', payload: undefined }),
  ]
  expect(await applyDelta(store, BOOK, page, 5)).toBe(4)
  expect(await rows()).toEqual([['a', 2, '晚']])
  expect(await cursor()).toBe(5)

  expect(await applyDelta(store, BOOK, page, 5)).toBe(0)
  expect(await applyDelta(store, BOOK, [], 9)).toBe(0)
  expect(await cursor()).toBe(9)
})

test('an older state neither replaces a newer one nor comes back later', async () => {
  await applyDelta(store, BOOK, [fed(1, { id: 'a', version: 4, notes: '新' })], 1)
  expect(await applyDelta(store, BOOK, [fed(2, { id: 'a', version: 3, notes: '旧' })], 2)).toBe(0)
  expect(await rows()).toEqual([['a', 4, '新']])
  expect((await contents(store)).meta[observedKey(BOOK, 'a')]).toBe(2)
})

test('a change of the server waits while one made here is on its way', async () => {
  await applyDelta(store, BOOK, [fed(1, { id: 'a', version: 1 }), fed(2, { id: 'b', version: 1 })], 2)
  const edit = change('UPDATE', { id: 'a', notes: '我的' })
  await mutate(store, edit)
  await mutate(store, change('DELETE', { id: 'b', version: 1 }))
  const theirs = [fed(3, { id: 'a', version: 2, notes: '她的' }), fed(4, { id: 'b', version: 2 })]
  expect(await applyDelta(store, BOOK, theirs, 4)).toBe(0)
  expect(await rows()).toEqual([['a', 2, '我的']])
  expect(await conflicts(store)).toMatchObject([
    { id: 'remote:book:3', entity_id: 'a', state: 'REVIEW_REQUIRED' },
    { id: 'remote:book:4', entity_id: 'b' },
  ])

  await acknowledge(store, [edit.sync_id])
  expect(await applyDelta(store, BOOK, [fed(5, { id: 'a', version: 3, notes: '最后' })], 5)).toBe(1)
  expect(await rows()).toEqual([['a', 3, '最后']])
})

test.each([
  [[fed(0, { id: 'a' })], '增量数据无效'],
  [[fed(8, { id: 'a' })], '增量数据无效'],
  [[fed(1, { id: 'a', book_id: 'other' })], '增量数据无效'],
  [[fed(1, { id: 'a' }, { action: 'MOVE' })], '增量数据无效'],
  [[fed(1, { id: 'a' }), fed(2, { id: 'b' }, { payload: '坏' })], '本地保存未完成，请重试'],
  [[fed(1, { id: 'a' }), fed(2, { id: 'mine' }, { payload: '坏' })], '本地保存未完成，请重试'],
])('a page with a bad change leaves ledger and cursor as they were (%#)', async (page, message) => {
  await mutate(store, change('CREATE', record({ id: 'mine', notes: '我的' })))
  await expect(applyDelta(store, BOOK, page, 7)).rejects.toThrow(message)
  expect(await rows()).toEqual([['mine', 1, '我的']])
  expect(await cursor()).toBeUndefined()
})

const category = (seq: number, id: string, name: string, client_mutation_id?: string) =>
  fed(seq, { id }, { entity_type: 'category', payload: { name }, client_mutation_id })

test('a category from the server takes the place of its draft', async () => {
  const data = { name: '猫粮', type: 'EXPENSE' }
  const created = change('CREATE', { id: 'cat', data }, 'category')
  await mutate(store, created)
  const page = [
    category(1, 'cat', '猫粮', created.sync_id),
    category(2, 'bus', '公交'),
    category(3, 'bus', '地铁'),
  ]
  expect(await applyDelta(store, BOOK, page, 3)).toBe(3)
  const { meta } = await contents(store)
  expect(meta[entryDraftKey(BOOK, 'category', 'cat')]).toBeUndefined()
  expect(meta[entryCacheKey(BOOK, 'category')]).toMatchObject({
    rows: [
      { id: 'cat', name: '猫粮', book_id: BOOK },
      { id: 'bus', name: '地铁' },
    ],
    observed_seq: 3,
  })
})

test('a booked draft gives way to what the others have made of it, and a waiting one does not', async () => {
  const data = { name: '猫粮', type: 'EXPENSE' }
  const created = change('CREATE', { id: 'cat', data }, 'category')
  await mutate(store, created)
  const draft = async () => (await contents(store)).meta[entryDraftKey(BOOK, 'category', 'cat')]
  await applyDelta(store, BOOK, [category(1, 'cat', '宠物')], 1)
  expect(await draft()).toMatchObject({ row: { name: '猫粮' } })

  await acknowledge(store, [created.sync_id])
  await applyDelta(store, BOOK, [category(2, 'cat', '宠物')], 2)
  expect(await draft()).toBeUndefined()
})

test('a full page of changes is taken in whole', async () => {
  const page = Array.from({ length: 500 }, (_, index) => fed(index + 1, { id: `row-${index}`, version: 1 }))
  expect(await applyDelta(store, BOOK, page, 500)).toBe(500)
  expect(await rows()).toHaveLength(500)
})

test('a record made here is known by its echo', async () => {
  const created = change('CREATE', record({ id: 'a' }))
  await mutate(store, created)
  await acknowledge(store, [created.sync_id])
  const echo = fed(1, { id: 'a', version: 1, source_type: 'SYNC' }, { client_mutation_id: created.sync_id })
  await applyDelta(store, BOOK, [echo], 1)
  expect((await contents(store)).rows).toMatchObject([
    { id: 'a', source_type: 'SYNC', sync_status: 'synced' },
  ])
})
