import { beforeEach, expect, test } from 'vitest'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { conflicts } from '../conflicts/reviews'
import { applyDelta } from '../mirror/delta'
import { intentKey } from '../store/meta-keys'
import type { LocalStore } from '../store/store'
import { BOOK, change, contents, fed, openLedger, record, transfer } from '../store/test-ledger'
import { acknowledge } from './acknowledge'
import { mutate } from './mutate'

let store: LocalStore

beforeEach(async () => {
  store = openLedger()
  await applyDelta(store, BOOK, [fed(1, { id: 'a', version: 1, notes: '原' })], 1)
})

async function make(...events: OutboxEvent[]) {
  for (const event of events) await mutate(store, event)
  return events.map((event) => event.sync_id)
}
const rows = async () =>
  (await contents(store)).rows.map(({ id, version, notes, sync_status }) => [id, version, notes, sync_status])
const edit = (notes: string) => change('UPDATE', { id: 'a', notes })

test('a record stays pending until its last change is booked', async () => {
  const [first, second] = await make(edit('一'), edit('二'))
  await acknowledge(store, [first!, 'unknown'])
  expect(await rows()).toEqual([['a', 3, '二', 'pending']])

  await acknowledge(store, [second!])
  expect(await rows()).toEqual([['a', 3, '二', 'synced']])
  const { outbox, meta } = await contents(store)
  expect(outbox).toEqual([])
  expect(meta[intentKey(BOOK, 'transaction', 'a')]).toMatchObject({ sync_id: second, acked: true })
})

test('both legs of a transfer are booked at once', async () => {
  const ids = await make(change('CREATE', transfer()), change('UPDATE', { id: 'in', amount: '3' }))
  await acknowledge(store, ids)
  expect((await contents(store)).rows.map((row) => row.sync_status)).toEqual(['synced', 'synced', 'synced'])
})

test.each([
  ['a newer state is taken in', fed(3, { id: 'a', version: 3, notes: '她的' }), [['a', 3, '她的', 'synced']]],
  ['an older state is not', fed(3, { id: 'a', version: 1, notes: '她的' }), [['a', 2, '我的', 'synced']]],
  ['a deletion is', fed(3, { id: 'a', version: 3 }, { action: 'DELETE' }), []],
])('when the change is booked, of what the server said meanwhile %s', async (_, said, expected) => {
  const ids = await make(edit('我的'))
  await applyDelta(store, BOOK, [fed(2, { id: 'a', version: 1, notes: '更早' }), said], 3)
  await acknowledge(store, ids)
  expect(await rows()).toEqual(expected)
  expect(await conflicts(store)).toEqual([])
})

test('reviews that were settled long ago do not pile up, and open ones stay', async () => {
  const reviews = { 'remote:1': 'RESOLVED_BY_SYNC', 'rejected:1': 'REVIEW_REQUIRED' } as const
  await store.trackedTransaction(['conflicts'], 'readwrite', async (transaction) => {
    for (const [id, state] of Object.entries(reviews))
      transaction.put('conflicts', { id, book_id: BOOK, state })
  })
  await acknowledge(store, await make(edit('我的')))
  expect((await conflicts(store)).map(({ id }) => id)).toEqual(['rejected:1'])
})

test('nothing older brings a deleted record back', async () => {
  const ids = await make(change('DELETE', { id: 'a', version: 1 }))
  await applyDelta(store, BOOK, [fed(2, { id: 'a', version: 1, notes: '旧' })], 2)
  await acknowledge(store, ids)
  expect(await rows()).toEqual([])
  await applyDelta(store, BOOK, [fed(3, { id: 'a', version: 1, notes: '旧' })], 3)
  expect(await rows()).toEqual([])

  await applyDelta(store, BOOK, [fed(9, { id: 'a', version: 3, notes: '从回收站恢复' })], 9)
  expect(await rows()).toEqual([['a', 3, '从回收站恢复', 'synced']])
})

test('a record that was made and deleted offline does not flash up again', async () => {
  const ids = await make(change('CREATE', record({ id: 'b' })), change('DELETE', { id: 'b', version: 1 }))
  await acknowledge(store, [ids[0]!])
  await acknowledge(store, [ids[1]!])
  await applyDelta(store, BOOK, [fed(2, { id: 'b', version: 1 }, { client_mutation_id: ids[0] })], 2)
  expect(await rows()).toHaveLength(1)
})
