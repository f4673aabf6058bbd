/*
 * Checks the reads that take whole stores out of a ledger. One test fills two stores and expects
 * the backup to name the empty ones too; the other goes from the user in `localStorage` to that
 * user's outbox, with no store handed in.
 */
import { expect, test } from 'vitest'
import { OUTBOX_SEQ } from './meta-keys'
import { LocalStore } from './store'
import { readOutboxEvents, recoveryArchive, recoverySnapshot } from './stored-records'
import { BOOK, change, openLedger, record } from './test-ledger'

test('everything of a user can be read at one moment', async () => {
  const store = openLedger()
  await store.trackedTransaction(['transactions', 'meta'], 'readwrite', (transaction) => {
    transaction.put('transactions', record({ id: 'a' }))
    transaction.meta.set(OUTBOX_SEQ, 1)
  })
  expect(await recoverySnapshot(store)).toEqual({
    transactions: [expect.objectContaining({ id: 'a' })],
    outbox: [],
    meta: [{ key: 'outbox_seq', value: 1 }],
    conflicts: [],
    remote_entities: [],
    recovery_archive: [],
    bootstrap_rows: [],
    local_attachments: [],
    projection_rows: [],
  })
  expect(await recoveryArchive(store, BOOK)).toEqual([])
})

test('the signed-in user’s outbox can be read without a session', async () => {
  await expect(readOutboxEvents()).rejects.toThrow('请登录后再使用离线账本')
  localStorage.setItem('cq_token', 'x')
  localStorage.setItem('cq_user', '{"id":"reader"}')
  const event = change('CREATE', record())
  // Another `LocalStore` with the id 'reader' reaches the same database, since its name is derived
  // from the user id alone.
  await new LocalStore('reader').transaction(['outbox'], 'readwrite', (transaction) =>
    transaction.put('outbox', event),
  )
  expect(await readOutboxEvents()).toMatchObject([{ id: event.sync_id, sync_id: event.sync_id }])
})
