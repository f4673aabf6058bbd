import { beforeEach, expect, test } from 'vitest'
import type { FinancialCheckpointPage, CheckpointRow } from '@/protocol/downloads'
import { acknowledge } from '../changes/acknowledge'
import { activateFinancialCheckpoint } from '../changes/activate-checkpoint'
import { mutate } from '../changes/mutate'
import { intentKey, requiredSeqKey } from '../store/meta-keys'
import type { LocalStore } from '../store/store'
import { BOOK, change, contents, fed, openLedger, record } from '../store/test-ledger'
import { readFinancialCheckpoint, requireFinancialSeq, stageFinancialCheckpoint } from './checkpoint'
import { applyDelta } from './delta'

let store: LocalStore

beforeEach(() => {
  store = openLedger()
})

const ignore = () => {}

const fact = (id: string, fields: Partial<CheckpointRow> = {}): CheckpointRow => ({
  id,
  book_id: BOOK,
  currency: 'CNY',
  type: 'EXPENSE',
  amount_minor: 100,
  trans_date: '2024-05-01',
  account_id: 'cash',
  category_id: null,
  is_initial: null,
  posting_effects: { cash: '-100' },
  version: 1,
  ...fields,
})

const page = (
  rows: CheckpointRow[],
  fields: Partial<FinancialCheckpointPage> = {},
): FinancialCheckpointPage => ({
  book_id: BOOK,
  snapshot_id: 's1',
  seq: 5,
  currency: 'CNY',
  total: 2,
  rows,
  has_more: false,
  next_cursor: null,
  budget_schema: 1,
  checkpoint_validator: `"fm1-${'0'.repeat(64)}"`,
  accounts: [{ id: 'cash', book_id: BOOK, name: '现金', initial_balance_minor: 0 }],
  ...fields,
})

const firstPage = (fields: Partial<FinancialCheckpointPage> = {}) =>
  page([fact('a')], { has_more: true, next_cursor: 'p2', ...fields })
const secondPage = (fields: Partial<FinancialCheckpointPage> = {}) =>
  page([fact('b')], { accounts: undefined, ...fields })
const stage = (part: FinancialCheckpointPage, cursor: string | null = null, settled = {}) =>
  stageFinancialCheckpoint(store, part, cursor, settled, ignore)

async function download(fields: Partial<FinancialCheckpointPage>, settled = {}) {
  await stage(firstPage(fields), null, settled)
  await stage(secondPage(fields), 'p2')
  await activateFinancialCheckpoint(store, BOOK, fields.snapshot_id ?? 's1', ignore)
}

test('a checkpoint counts once it is complete', async () => {
  await stage(firstPage())
  await expect(activateFinancialCheckpoint(store, BOOK, 's1', ignore)).rejects.toThrow('财务基线尚未完整')
  expect(await readFinancialCheckpoint(store, BOOK)).toBeNull()
  await stage(secondPage(), 'p2')
  await activateFinancialCheckpoint(store, BOOK, 's1', ignore)
  expect(await readFinancialCheckpoint(store, BOOK)).toMatchObject({
    seq: 5,
    accounts: [{ id: 'cash' }],
    rows: [{ id: 'a' }, { id: 'b' }],
  })
})

test('a download that broke off can be repeated, beside the active checkpoint', async () => {
  await download({})
  await stage(firstPage({ snapshot_id: 's2', seq: 6 }))
  await stage(firstPage({ snapshot_id: 's2', seq: 6 }))
  expect((await readFinancialCheckpoint(store, BOOK))?.seq).toBe(5)
  await stage(secondPage({ snapshot_id: 's2', seq: 6 }), 'p2')
  await activateFinancialCheckpoint(store, BOOK, 's2', ignore)
  expect(await readFinancialCheckpoint(store, BOOK)).toMatchObject({ seq: 6, rows: { length: 2 } })
})

test('a checkpoint does not take the place of a newer one', async () => {
  await download({ seq: 6 })
  await expect(download({ snapshot_id: 's2' })).rejects.toThrow('财务分页已变化')
})

test('a checkpoint holds what the feed has brought while it came', async () => {
  await download({})
  await applyDelta(store, BOOK, [fed(6, { id: 'deleted since' })], 6)
  await download({ snapshot_id: 's2', seq: 7 })
  expect((await contents(store)).meta[intentKey(BOOK, 'transaction', 'deleted since')]).toBeUndefined()
})

test('an empty book has a checkpoint too', async () => {
  await stage(page([], { total: 0 }))
  await activateFinancialCheckpoint(store, BOOK, 's1', ignore)
  expect(await readFinancialCheckpoint(store, BOOK)).toMatchObject({ rows: [] })
})

test('a new checkpoint takes the place of the changes that it holds, and of no others', async () => {
  const made = ['held', 'edited', 'waiting'].map((id) => change('CREATE', record({ id })))
  for (const event of made) await mutate(store, event)
  const booked = made.slice(0, 2)
  await acknowledge(
    store,
    booked.map((event) => event.sync_id),
  )
  const key = (event: (typeof made)[number]) => intentKey(BOOK, 'transaction', event.payload.id)
  const settled = Object.fromEntries(booked.map((event) => [key(event), event.sync_id]))
  await mutate(store, change('UPDATE', { id: 'edited', notes: '改' }))
  await store.transaction(['meta'], 'readwrite', ({ meta }) => meta.delete(key(made[2]!)))

  await download({}, settled)
  const { meta } = await contents(store)
  expect(meta[key(made[0]!)]).toBeUndefined()
  expect(meta[key(made[1]!)]).toMatchObject({ row: { notes: '改' }, acked: false })
  expect(meta[key(made[2]!)]).toMatchObject({ row: { id: 'waiting' }, acked: false })
})

test.each<[string, FinancialCheckpointPage]>([
  ['财务基线页面无效', page([fact('a')], { has_more: true })],
  ['财务基线页面无效', page([], { has_more: true, next_cursor: 'p2' })],
  ['财务基线版本标记无效', firstPage({ checkpoint_validator: `fm1-${'0'.repeat(64)}` })],
  ['预算流水事实不完整', firstPage({ rows: [fact('a', { is_initial: undefined })] })],
  ['财务事实不完整', firstPage({ rows: [fact('a', { posting_effects: { cash: '-1.5' } })] })],
  ['财务事实不完整', firstPage({ rows: [fact('a', { amount_minor: 0 })] })],
  ['账户基线无效', firstPage({ accounts: [{ id: 'cash', book_id: BOOK, name: '' }] })],
  ['财务分页重复或乱序', firstPage({ rows: [fact('b'), fact('a')] })],
  ['财务基线笔数不一致', page([fact('a')])],
])('%s: the first page is refused', async (message, part) => {
  await expect(stage(part)).rejects.toThrow(message)
  expect((await contents(store)).meta).toEqual({})
})

test.each([
  ['财务分页已变化', secondPage({ seq: 6 }), 'p2'],
  ['财务分页已变化', secondPage(), 'p3'],
  ['财务分页重复或乱序', secondPage({ rows: [fact('a')] }), 'p2'],
])('%s: the next page is refused', async (message, part, cursor) => {
  await stage(firstPage())
  const before = await contents(store)
  await expect(stage(part, cursor)).rejects.toThrow(message)
  expect(await contents(store)).toEqual(before)
})

test('the sequence that a checkpoint must reach only rises', async () => {
  await requireFinancialSeq(store, BOOK, 7, ignore)
  await requireFinancialSeq(store, BOOK, 3, ignore)
  expect((await contents(store)).meta[requiredSeqKey(BOOK)]).toBe(7)
  await expect(requireFinancialSeq(store, BOOK, -1, ignore)).rejects.toThrow('预算变更序号无效')
})
