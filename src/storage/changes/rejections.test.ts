/*
 * Runs refusals against a ledger opened anew for each test and checks what they leave in rows,
 * outbox, meta and conflicts. Each test first books a change with `mutate`, then hands its
 * `sync_id` to `rejectEvents`, as the answer to a sent event would. Transient codes must leave the
 * change in place, while final ones must withdraw it without losing newer state from the server or
 * from a later local change.
 */
import { beforeEach, expect, test } from 'vitest'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { conflicts } from '../conflicts/reviews'
import { applyDelta } from '../mirror/delta'
import { entryDraftKey, intentKey } from '../store/meta-keys'
import type { LocalStore } from '../store/store'
import { BOOK, change, contents, fed, openLedger, record } from '../store/test-ledger'
import { mutate } from './mutate'
import { rejectEvents } from './rejections'

let store: LocalStore

beforeEach(() => {
  store = openLedger()
})

async function refuse(event: OutboxEvent, code = 'VERSION_CONFLICT') {
  await rejectEvents(store, [{ sync_id: event.sync_id, code, message: '不行' }])
}

test.each(['RATE_LIMIT', 'SERVER_BUSY', 'SYNC_BUSY', 'SYNC_FAILED', 'ADJUST_FAILED', 'MUTATION_PROCESSING'])(
  '%s means later',
  async (code) => {
    const event = change('CREATE', record({ id: 'a' }))
    await mutate(store, event)
    await refuse(event, code)
    const { rows, outbox } = await contents(store)
    // The transient branch returns before anything is withdrawn: the event stays in line with
    // `retry_count` raised from 0 to 1, and the record stays visible.
    expect(outbox).toMatchObject([{ state: 'PENDING', retry_count: 1, rejection: { code } }])
    expect(rows).toHaveLength(1)
    expect(await conflicts(store)).toEqual([])
  },
)

test('a refused record is withdrawn and kept for review', async () => {
  const event = change('CREATE', record({ id: 'a' }))
  await mutate(store, event)
  await refuse(event)
  // The event is still in the outbox, so a second refusal goes through again. The review's id is
  // built from `sync_id`, so it is replaced rather than doubled, and the later code wins.
  await refuse(event, 'AGAIN')
  const { rows, outbox, meta } = await contents(store)
  expect(rows).toEqual([])
  expect(outbox).toMatchObject([{ state: 'REJECTED', rejection: { code: 'AGAIN' } }])
  // The intent is marked, not deleted, although the row itself is gone.
  expect(meta[intentKey(BOOK, 'transaction', 'a')]).toMatchObject({ rejected: true })
  expect(await conflicts(store)).toMatchObject([
    { id: `rejected:${event.sync_id}`, event: { payload: { id: 'a' } }, state: 'REVIEW_REQUIRED' },
  ])
})

test('a refused edit gives way to what the server said meanwhile, never to anything older', async () => {
  await applyDelta(store, BOOK, [fed(1, { id: 'a', version: 1 })], 1)
  const edit = change('UPDATE', { id: 'a', notes: '我的' })
  await mutate(store, edit)
  // Version 2 arrives while the edit waits, so it is there for `restoreRows` to put back once the
  // edit is refused.
  await applyDelta(store, BOOK, [fed(2, { id: 'a', version: 2, notes: '她的' })], 2)
  await refuse(edit)
  expect((await contents(store)).rows).toMatchObject([{ notes: '她的', version: 2, sync_status: 'synced' }])

  // Version 3 arrives with no edit waiting. Sequence 2 is then older than what was last observed,
  // so refusing the next edit removes the row instead of reviving version 2.
  await applyDelta(store, BOOK, [fed(3, { id: 'a', version: 3, notes: '后来' })], 3)
  const later = change('UPDATE', { id: 'a', notes: '又一次' })
  await mutate(store, later)
  await refuse(later)
  expect((await contents(store)).rows).toEqual([])
})

test('a refused category loses its draft, but not a later one', async () => {
  const create = change('CREATE', { id: 'c', data: { name: '猫粮', type: 'EXPENSE' } }, 'category')
  const rename = change('UPDATE', { id: 'c', data: { name: '狗粮' }, base: { name: '猫粮' } }, 'category')
  await mutate(store, create)
  await mutate(store, rename)
  const draft = async () => (await contents(store)).meta[entryDraftKey(BOOK, 'category', 'c')]
  // The draft now carries the `sync_id` of the rename, so withdrawing the creation must not touch
  // it. Only the refusal of the rename itself deletes it.
  await refuse(create)
  expect(await draft()).toMatchObject({ row: { name: '狗粮' } })
  await refuse(rename)
  expect(await draft()).toBeUndefined()
})
