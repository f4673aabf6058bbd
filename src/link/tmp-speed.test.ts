/*
 * Fills the store of a signed-in device with n pending creations, restarts the repository session
 * over them and measures how long syncing takes until the test server's feed holds n entries. The
 * rows bypass the usual record functions, so the loop writes each transaction together with the
 * outbox entry that announces it.
 */
import { expect, test, vi } from 'vitest'
import { emptyDevice, signInHere } from './test-household'
import { startSyncServer } from './test-sync-server'
import { mutateWithStore } from '@/storage/outbox'
import { startSyncEngine, syncNow } from './sync-engine'
import { LocalStore } from '@/storage/store'
import { resetRepositorySession, ensureRepositoryReady } from '@/storage/session'

test.each([2500, 5000, 10000])('%i', async (n) => {
  vi.spyOn(console,'warn').mockReturnValue()
  emptyDevice()
  await signInHere()
  const server = startSyncServer()
  const store = new LocalStore('user-1')
  await store.transaction(['transactions','outbox','meta'],'readwrite', (t) => {
    for (let i = 0; i < n; i++) {
      const row: any = { id: `r${i}`, book_id: 'book-1', type: 'EXPENSE', amount: '1.00', amount_minor: 100, currency: 'CNY', trans_date: '2024-05-06', version: 1, sync_status: 'pending' }
      t.put('transactions', { ...row, amount: 1 })
      t.put('outbox', { sync_id: `s${i}`, action: 'CREATE', entity_type: 'transaction', book_id: 'book-1', payload: row, client_timestamp: i, retry_count: 0, state: 'PENDING', local_seq: i + 1 })
    }
  })
  await store.close()
  // The rows were written behind the back of the session, so it is dropped and opened again before
  // the clock starts.
  resetRepositorySession()
  await ensureRepositoryReady()
  const begun = performance.now()
  const stop = n > 0 ? startSyncEngine() : () => {}
  // One call need not deliver everything, hence the loop. It has no exit of its own while the feed
  // stays short of n.
  while (server.feed.length < n) await syncNow()
  console.log(n, Math.round(performance.now() - begun), 'ms', server.sent.length)
  stop()
  expect(server.feed.length).toBe(n)
}, 120000)
