import { expect, test } from 'vitest'
import { mutate } from '../changes/mutate'
import { setCursor } from '../mirror/server-mirror'
import { readOutboxEvents, recoveryArchive, recoveryRevision, recoverySnapshot } from './stored-records'
import { LocalStore } from './store'
import { BOOK, change, openLedger, record } from './test-ledger'

test('everything of a user can be read at one moment', async () => {
  const store = openLedger()
  await mutate(store, change('CREATE', record({ id: 'a' })))
  const everything = await recoverySnapshot(store)
  expect(everything).toMatchObject({ transactions: [{ id: 'a' }], outbox: [{}], conflicts: [] })
  expect(everything.meta.map(({ key }) => key)).toContain('outbox_seq')
  expect(await recoveryArchive(store, BOOK)).toEqual([])
})

test('the revision of a book changes with its records and its place in the feed, and with no other book', async () => {
  const store = openLedger()
  const revisions = [await recoveryRevision(store, BOOK)]
  await mutate(store, change('CREATE', record()))
  revisions.push(await recoveryRevision(store, BOOK))
  await setCursor(store, BOOK, 5)
  revisions.push(await recoveryRevision(store, BOOK))
  expect(new Set(revisions).size).toBe(3)
  await setCursor(store, 'other', 5)
  expect(await recoveryRevision(store, BOOK)).toBe(revisions[2])
})

test('the signed-in user’s outbox can be read without a session', async () => {
  await expect(readOutboxEvents()).rejects.toThrow('请登录后再使用离线账本')
  localStorage.setItem('cq_token', 'x')
  localStorage.setItem('cq_user', '{"id":"reader"}')
  const event = change('CREATE', record())
  await mutate(new LocalStore('reader'), event)
  expect(await readOutboxEvents()).toMatchObject([{ id: event.sync_id, sync_id: event.sync_id }])
})
