import { beforeEach, expect, test } from 'vitest'
import type { TransactionRow } from '@/ledger/types'
import type { BootstrapPage } from '@/protocol/downloads'
import { mutate } from '../changes/mutate'
import { cursorKey } from '../store/meta-keys'
import type { LocalStore } from '../store/store'
import { BOOK, change, contents, fed, openLedger, record } from '../store/test-ledger'
import { bootstrapState, finishBootstrap, stageBootstrapPage } from './bootstrap'
import { applyDelta } from './delta'
import { cacheEntryRows, cacheRows } from './server-mirror'

let store: LocalStore

beforeEach(() => {
  store = openLedger()
})

const ignore = () => {}
const listed = (id: string, version = 1, notes = ''): TransactionRow =>
  record({ id, version, notes, amount: 1 })
const page = (rows: TransactionRow[], fields: Partial<BootstrapPage> = {}): BootstrapPage => ({
  book_id: BOOK,
  snapshot_id: 's1',
  anchor_seq: 10,
  observed_seq: 10,
  rows,
  has_more: false,
  next_cursor: null,
  ...fields,
})
const rows = async () => (await contents(store)).rows.map((row) => [row.id, row.version, row.notes])

test('a download in two pages becomes the ledger all at once', async () => {
  await stageBootstrapPage(store, page([listed('a')], { has_more: true, next_cursor: 'p2' }), null, ignore)
  expect(await bootstrapState(store, BOOK)).toMatchObject({ next_cursor: 'p2', ready: false })
  await expect(finishBootstrap(store, BOOK, 's1', ignore)).rejects.toThrow('全量恢复尚未完整')
  const other = page([listed('b')], { anchor_seq: 11, observed_seq: 11 })
  await expect(stageBootstrapPage(store, other, 'p2', ignore)).rejects.toThrow('恢复分页已过期')
  await stageBootstrapPage(store, page([listed('b')]), 'p2', ignore)
  expect(await rows()).toEqual([])

  await finishBootstrap(store, BOOK, 's1', ignore)
  const done = await contents(store)
  expect(done.rows).toMatchObject([
    { id: 'a', sync_status: 'synced' },
    { id: 'b', sync_status: 'synced' },
  ])
  expect(done.meta[cursorKey(BOOK)]).toBe(10)
  await finishBootstrap(store, BOOK, 's1', ignore)
  expect(await contents(store)).toEqual(done)
})

test('the swap keeps what waits here and what was seen since', async () => {
  await applyDelta(
    store,
    BOOK,
    ['vanished', 'edited', 'deleted', 'newer'].map((id, index) => fed(index + 1, { id, version: 1 })),
    4,
  )
  await mutate(store, change('UPDATE', { id: 'edited', notes: '我的' }))
  await mutate(store, change('DELETE', { id: 'deleted', version: 1 }))
  await mutate(store, change('CREATE', record({ id: 'fresh', notes: '新' })))
  const snapshot = ['edited', 'deleted', 'newer', 'added'].map((id) => listed(id, 1, '云端'))
  await stageBootstrapPage(store, page(snapshot), null, ignore)
  await applyDelta(store, BOOK, [fed(12, { id: 'newer', version: 2, notes: '更新' })], 12)
  await cacheRows(store, BOOK, [listed('shown', 1, '刚列出')])

  await finishBootstrap(store, BOOK, 's1', ignore)
  expect(await rows()).toEqual([
    ['added', 1, '云端'],
    ['edited', 2, '我的'],
    ['fresh', 1, '新'],
    ['newer', 2, '更新'],
    ['shown', 1, '刚列出'],
  ])
  expect((await contents(store)).meta[cursorKey(BOOK)]).toBe(12)
})

test('changes of categories since they were listed are still to come after the download', async () => {
  await cacheEntryRows(store, BOOK, 'category', [{ id: 'c', name: '餐饮', type: 'EXPENSE' }], 0, ignore, 7)
  await stageBootstrapPage(store, page([]), null, ignore)
  await finishBootstrap(store, BOOK, 's1', ignore)
  expect((await contents(store)).meta[cursorKey(BOOK)]).toBe(7)
})

test('a download that another one has overtaken brings back nothing that was deleted meanwhile', async () => {
  const newer = page([], { snapshot_id: 's2', anchor_seq: 12, observed_seq: 12 })
  await stageBootstrapPage(store, newer, null, ignore)
  await finishBootstrap(store, BOOK, 's2', ignore)
  const late = stageBootstrapPage(store, page([listed('deleted')]), null, ignore)
  await expect(late).rejects.toThrow('恢复分页已过期或被另一标签推进')
})

test('a restart forgets the pages of the broken download', async () => {
  await stageBootstrapPage(store, page([listed('old')], { has_more: true, next_cursor: 'p2' }), null, ignore)
  await stageBootstrapPage(store, page([listed('a')], { snapshot_id: 's2' }), null, ignore)
  const staged = await store.transaction(['bootstrap_rows'], 'readonly', (transaction) =>
    transaction.all('bootstrap_rows'),
  )
  expect(staged.map(({ id }) => id)).toEqual(['a'])
})

test('a book of many rows is swapped whole', async () => {
  const many = Array.from({ length: 500 }, (_, index) => listed(`row-${String(index).padStart(3, '0')}`))
  await stageBootstrapPage(store, page(many), null, ignore)
  await finishBootstrap(store, BOOK, 's1', ignore)
  await stageBootstrapPage(store, page(many.slice(0, 260), { snapshot_id: 's2' }), null, ignore)
  await finishBootstrap(store, BOOK, 's2', ignore)
  expect(await rows()).toHaveLength(260)
})

test.each([
  { rows: [{ ...listed('a'), is_deleted: 1 }] },
  { rows: [listed('a'), record({ book_id: 'other' })] },
  { observed_seq: 9 },
  { has_more: true },
])('a page with %o is refused', async (fields) => {
  await expect(stageBootstrapPage(store, page([], fields), null, ignore)).rejects.toThrow(
    '全量恢复页面无效，未修改账本',
  )
  expect(await bootstrapState(store, BOOK)).toBeNull()
})
