/*
 * Checks what `mutate` leaves in the transactions, the outbox and the meta store, and that a
 * refused change leaves all of them as they were. Most tests book a record, apply a change and
 * compare the contents of the ledger. Several also read the event afterwards, because `mutate`
 * writes the completed payload, the sequence number and the `replayed` mark into the object it was
 * given.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { CategoryRow, TransactionPayload } from '@/ledger/types'
import { applyDelta } from '../mirror/delta'
import { entryCacheKey, entryDraftKey, intentKey } from '../store/meta-keys'
import type { LocalStore } from '../store/store'
import { BOOK, change, contents, fed, openLedger, record, transfer } from '../store/test-ledger'
import { mutate, mutateInTransaction, onTransactionEdited, type CaptureMutationGuard } from './mutate'

// The hook is set for the whole module, not for one store, so one left behind would be called by
// the next test's edits.
afterEach(() => onTransactionEdited(undefined))

/** A ledger with one record, already booked. */
async function ledgerWith(payload: TransactionPayload): Promise<LocalStore> {
  const store = openLedger()
  await mutate(store, change('CREATE', payload))
  return store
}

test('a record, its place in the outbox and its part in the balances are one deed', async () => {
  const store = openLedger()
  const event = change('CREATE', record({ id: 'a', amount: '12.5' }))
  await mutate(store, event)

  const { rows, outbox, meta } = await contents(store)
  expect(rows).toMatchObject([
    { id: 'a', amount: 12.5, amount_minor: 1250, version: 1, sync_status: 'pending' },
  ])
  expect(outbox).toEqual([event])
  // The amount '12.5' takes three forms: the text '12.50' in the event, the number 12.5 in the row
  // and 1250 in minor units.
  expect(event).toMatchObject({ local_seq: 1, payload: { amount: '12.50', version: 1 } })
  expect(meta[intentKey(BOOK, 'transaction', 'a')]).toEqual({
    kind: 'transaction',
    id: 'a',
    row: rows[0],
    sync_id: event.sync_id,
    acked: false,
  })
})

const food: CategoryRow = { id: 'food', name: '餐饮', type: 'EXPENSE' }
const leaving: CategoryRow = { id: 'leaving', name: '旅行', type: 'EXPENSE' }

/**
 * Serves two cases below: one where the record was not captured at all, and one where it was but
 * `assert` throws.
 */
const guard: CaptureMutationGuard = {
  key: 'capture:book:ref',
  assert: () => {
    throw new Failure('待办已转为人工核对，请确认后再入账')
  },
  commit: () => ({ value: 1, pendingKey: 'capture-pending:book:ref' }),
}
const captured = record({ source_type: 'AUTOMATION_NOTIFICATION', source_ref: 'ref' })

// Each case gives the message, the event and, for the last two, a guard. The amount case pairs
// 5.00, which is 500 minor units, with 600.
test.each<[string, OutboxEvent, CaptureMutationGuard?]>([
  ['缺少账本或操作标识，账目尚未保存', change('CREATE', record(), 'transaction', { sync_id: '' })],
  ['本地保存未完成，请重试', change('CREATE', record({ book_id: 'other' }))],
  ['本地保存未完成，请重试', change('DELETE', {})],
  ['创建目标已存在，不能覆盖旧账目', change('CREATE', record({ id: 'a' }))],
  ['修改目标不存在', change('UPDATE', { id: 'missing' })],
  ['金额必须大于零且在安全范围内', change('UPDATE', { id: 'a', amount: '0' })],
  ['金额与最小货币单位不一致', change('UPDATE', { id: 'a', amount: '5.00', amount_minor: 600 })],
  ['所选分类或账户已不存在，请重新选择', change('CREATE', record({ category_id: 'gone' }))],
  ['所选分类或账户已不存在，请重新选择', change('UPDATE', { id: 'a', category_id: 'gone' })],
  ['所选资料正在删除，请重新选择', change('CREATE', record({ category_id: 'leaving' }))],
  ['转账必须包含不同账户的完整双腿', change('CREATE', transfer({ account_id: 'cash' }))],
  ['转账必须包含不同账户的完整双腿', change('CREATE', transfer({ related_ids: ['out'] }))],
  ['请先联网下载完整财务基线', change('CREATE', { account_id: 'cash' }, 'account_adjust')],
  ['自动采集守卫不能用于其他记账操作', change('CREATE', record()), guard],
  ['待办已转为人工核对', change('CREATE', captured), guard],
])('a change refused with %s leaves nothing behind', async (message, event, captureGuard) => {
  const store = await ledgerWith(record({ id: 'a' }))
  await store.transaction(['meta'], 'readwrite', ({ meta }) => {
    // Both categories are in the server's list, but `leaving` also has a draft that deletes it, so
    // it is refused with a different message than `gone`, which is nowhere.
    meta.set(entryCacheKey(BOOK, 'category'), { rows: [food, leaving], revision: 1, observed_seq: 1 })
    const draft = { row: { ...leaving, is_deleted: 1 }, sync_id: 'x' }
    meta.set(entryDraftKey(BOOK, 'category', leaving.id), draft)
  })
  const before = await contents(store)
  await expect(mutate(store, event, captureGuard)).rejects.toThrow(message)
  expect(await contents(store)).toEqual(before)

  const next = change('CREATE', record({ category_id: 'food' }))
  await mutate(store, next)
  // The first record took number 1. The refused change used none up, so the next one gets 2.
  expect(next.local_seq).toBe(2)
})

test('an event sent twice to the store is booked once', async () => {
  const store = openLedger()
  const event = change('CREATE', record())
  // A clone is booked because `mutate` changes the event it gets, and the second attempt needs the
  // original `sync_id` with an untouched payload.
  await mutate(store, structuredClone(event))
  const before = await contents(store)
  const again = { ...event, payload: record() }
  // The store itself raises this when a key is added twice, and the failed transaction takes its
  // other writes with it.
  await expect(mutate(store, again)).rejects.toMatchObject({ name: 'ConstraintError' })
  expect(await contents(store)).toEqual(before)
})

test('an edit is sent whole, with the version that it changes', async () => {
  const store = await ledgerWith(record({ id: 'a', amount: '0.30', tags: ['旅行', '家'], notes: '车票' }))
  const edit = change('UPDATE', { id: 'a', tag: '出差' })
  await mutate(store, edit)
  // A single `tag` replaces the first tag and leaves the rest: 旅行 gives way to 出差, 家 stays.
  const tags = ['出差', '家']
  // The intent holds just what was asked for, while the payload below is the whole merged record.
  expect(edit.intent).toEqual({ id: 'a', book_id: BOOK, tag: '出差' })
  expect(edit.payload).toMatchObject({ amount: '0.30', amount_minor: 30, notes: '车票', tags, version: 1 })

  // In floating point 0.29 times 100 is slightly under 29, so cutting off the fraction would give
  // 28 minor units.
  await mutate(store, change('UPDATE', { id: 'a', amount: 0.29 }))
  const { rows, outbox } = await contents(store)
  expect(rows).toMatchObject([{ amount: 0.29, amount_minor: 29, tags, version: 3, sync_status: 'pending' }])
  // Each event carries the version it starts from: the creation 1, the first edit 1, the second 2.
  // The row is one ahead of the last and ends at 3.
  expect(outbox).toMatchObject([1, 1, 2].map((version) => ({ payload: { version } })))
})

test('whoever watches edits sees the record as it was, and can refuse', async () => {
  const store = await ledgerWith(record({ id: 'a', notes: '早' }))
  const hook = vi.fn()
  onTransactionEdited(hook)
  await mutate(store, change('UPDATE', { id: 'a', notes: '晚' }))
  expect(hook.mock.lastCall?.[2]).toMatchObject({ notes: '早', version: 1 })

  // The hook runs after the row has been put, so the old note survives only because the error
  // undoes the whole transaction.
  hook.mockRejectedValue(new Failure('不行'))
  await expect(mutate(store, change('UPDATE', { id: 'a', notes: '夜' }))).rejects.toThrow('不行')
  expect((await contents(store)).rows).toMatchObject([{ notes: '晚' }])
})

test('a deletion leaves its event as the only trace', async () => {
  const store = await ledgerWith(record({ id: 'a' }))
  await mutate(store, change('DELETE', { id: 'a', version: 1 }))
  const { rows, outbox, meta } = await contents(store)
  expect(rows).toEqual([])
  expect(outbox.map((event) => event.action)).toEqual(['CREATE', 'DELETE'])
  // The intent stays with a null row, which tells a deleted record from one that was never changed
  // here.
  expect(meta[intentKey(BOOK, 'transaction', 'a')]).toMatchObject({ row: null })
})

test('the rent of one month is booked once, also after it was deleted', async () => {
  const rent = { source_type: 'SCHEDULED', source_ref: 'schedule:may' }
  const store = await ledgerWith(record({ id: 'rent', ...rent }))
  // The different amount shows that the payload is taken from the first booking and not from this
  // attempt.
  const again = change('CREATE', record({ id: 'rent', amount: '99', ...rent }))
  await mutate(store, again)
  expect(again).toMatchObject({ replayed: true, payload: { amount: '12.50' } })

  await mutate(store, change('DELETE', { id: 'rent', version: 1 }))
  // The row is gone by now, but the receipt kept under the record's source outlives it and still
  // answers the creation.
  const third = change('CREATE', record({ id: 'rent', ...rent }))
  await mutate(store, third)
  expect(third.replayed).toBe(true)
  const { rows, outbox } = await contents(store)
  expect(rows).toEqual([])
  // The replayed creation took number 2 without entering the outbox, hence the gap between 1 and
  // 3.
  expect(outbox.map((event) => [event.action, event.local_seq])).toEqual([
    ['CREATE', 1],
    ['DELETE', 3],
  ])
})

test('a rent that another device had booked is recognised by its source', async () => {
  const store = openLedger()
  const rent = record({ id: 'rent', source_type: 'SCHEDULED', source_ref: 'schedule:may' })
  // Writing the row directly leaves no receipt for its source, so the creation has to recognise
  // the stored row by comparing sources.
  await store.transaction(['transactions'], 'readwrite', (transaction) =>
    transaction.put('transactions', { ...rent, amount: 12.5, sync_status: 'synced' }),
  )
  const event = change('CREATE', rent)
  await mutate(store, event)
  const { rows, outbox, meta } = await contents(store)
  expect(event).toMatchObject({ replayed: true, payload: { sync_status: 'synced' } })
  expect(rows).toMatchObject([{ sync_status: 'synced' }])
  expect(outbox).toEqual([])
  // The receipt is added on that occasion, so a later attempt would be answered even without the
  // row.
  expect(meta['source:book:SCHEDULED:schedule:may']).toEqual(rows[0])
})

test('a rent that another device had booked, and that was deleted here, is not booked again', async () => {
  const store = openLedger()
  const rent = record({ id: 'rent', version: 1, source_type: 'SCHEDULED', source_ref: 'schedule:may' })
  // The record arrives from the server's feed, so this device holds no receipt for it. After the
  // deletion, the note that it was once observed is what prevents a new booking.
  await applyDelta(store, BOOK, [fed(1, rent)], 1)
  await mutate(store, change('DELETE', rent))
  const event = change('CREATE', rent)
  await mutate(store, event)
  expect(event.replayed).toBe(true)
  expect((await contents(store)).rows).toEqual([])
})

test('a captured payment and its record are settled together', async () => {
  const store = openLedger()
  await store.transaction(['meta'], 'readwrite', ({ meta }) => {
    meta.put({ key: 'capture:book:ref', value: { state: 'PENDING' } })
    meta.put({ key: 'capture-pending:book:ref', value: 1 })
  })
  const assert = vi.fn()
  await mutate(store, change('CREATE', captured), {
    key: 'capture:book:ref',
    assert,
    // The returned value replaces the capture, the entry under `pendingKey` is removed and the one
    // in `index` is added, all in the transaction that books the record.
    commit: (capture, event: OutboxEvent<'transaction'>) => ({
      value: { was: capture, transaction_id: event.payload.id },
      pendingKey: 'capture-pending:book:ref',
      index: { key: 'capture-active:book:ref', value: 1 },
    }),
  })
  expect(assert).toHaveBeenCalledWith({ state: 'PENDING' }, expect.anything())
  const { meta } = await contents(store)
  expect(meta['capture:book:ref']).toEqual({ was: { state: 'PENDING' }, transaction_id: captured.id })
  // The prefix with a hyphen leaves out `capture:book:ref` itself, so this shows that the pending
  // key has given way to the active one.
  expect(Object.keys(meta).filter((key) => key.startsWith('capture-'))).toEqual(['capture-active:book:ref'])
})

test('several changes can be one transaction', async () => {
  const store = await ledgerWith(record({ id: 'a' }))
  await store.transaction(['transactions', 'outbox', 'meta'], 'readwrite', async (transaction) => {
    await mutateInTransaction(transaction, change('UPDATE', { id: 'a', notes: '一' }))
    // The second change reads the row that the first has just put, though nothing is committed
    // yet. That is why the note survives and the version goes from 1 through 2 to 3.
    await mutateInTransaction(transaction, change('UPDATE', { id: 'a', trans_date: '2024-05-02' }))
  })
  const { rows, outbox } = await contents(store)
  expect(rows).toMatchObject([{ notes: '一', trans_date: '2024-05-02', version: 3 }])
  expect(outbox.map((event) => event.local_seq)).toEqual([1, 2, 3])
})
