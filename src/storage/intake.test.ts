/*
 * Feeds rows and changes from the server into one tab and watches what reaches the ledger, the
 * screen and the other tab. A page of changes carries its own latest sequence number, which
 * becomes the cursor. The tests also cover input that the ledger or the tab already has, which may
 * bring rows into view but must not be counted or announced twice.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { listen } from '@/platform/events'
import { applyDelta } from './mirror/delta'
import { cacheRows } from './mirror/server-mirror'
import { LocalStore } from './store/store'
import { idsOf, lunch, openTab, signIn } from './test-tab'

let userId = ''

beforeEach(() => {
  userId = signIn()
})

const rowChange = (seq: number, id: string) => ({
  seq,
  entity_type: 'transaction',
  entity_id: id,
  action: 'CREATE',
  payload: lunch(id, { version: 1 }),
})

const category = {
  seq: 2,
  entity_type: 'category',
  entity_id: 'food',
  action: 'CREATE',
  payload: { id: 'food', name: '餐饮', type: 'EXPENSE' },
}

test('a page of changes moves the cursor and reaches the other tabs', async () => {
  const [here, there] = [await openTab(), await openTab()]
  await there.ensureRepositoryReady()
  const metadata = vi.fn()
  onTestFinished(listen('entry:metadata-updated', metadata))

  // Two changes are applied, but the cursor goes to 5, the end given for the page, and not to 2,
  // the highest sequence number in it.
  expect(await here.applyDeltaPage([rowChange(1, 'a'), category], 5)).toBe(2)
  expect(here.getSyncCursor()).toBe(5)
  expect(metadata).toHaveBeenCalledOnce()
  // The other tab takes the page in from a broadcast, so its cursor is awaited before its rows are
  // read.
  await vi.waitFor(() => expect(there.getSyncCursor()).toBe(5))
  expect(idsOf(there.listBookRows())).toEqual(['a'])
  expect(idsOf(there.listEntryMetadata('category'))).toEqual(['food'])
})

test('what another tab took in just before it was closed shows here, too', async () => {
  const tab = await openTab()
  await tab.ensureRepositoryReady()
  // Writes past the tab and without a broadcast, so the tab's memory lags behind the ledger.
  const closed = new LocalStore(userId)
  await applyDelta(closed, 'home', [rowChange(1, 'fed')], 1)
  await cacheRows(closed, 'home', [lunch('listed')])

  // Nothing is new to the ledger, hence 0, yet the row must still come into the tab's view.
  expect(await tab.applyDeltaPage([rowChange(1, 'fed')], 1)).toBe(0)
  await tab.cacheServerRows([lunch('listed')])
  expect(idsOf(tab.listBookRows()).sort()).toEqual(['fed', 'listed'])
})

test('what is already known is passed over in silence', async () => {
  const [here, there] = [await openTab(), await openTab()]
  await there.ensureRepositoryReady()
  const heard = vi.fn()
  onTestFinished(listen('sync:delta_applied', ({ detail }) => heard(detail.latest_seq)))
  await here.applyDeltaPage([rowChange(1, 'a')], 5)
  const revision = here.getRepositoryRevision()
  expect(await here.applyDeltaPage([], 5)).toBe(0)
  // An unchanged revision means that screens have no reason to read again.
  expect(here.getRepositoryRevision()).toBe(revision)

  // What a pull says at its end.
  here.broadcastSyncMessage('delta_applied', { book_id: 'home', latest_seq: 5 })
  // The 5 before it repeats what was already heard and must stay silent, while 6 lies beyond the
  // cursor. Waiting for 6 also gives a wrongly repeated 5 the time to show up.
  here.broadcastSyncMessage('delta_applied', { book_id: 'home', latest_seq: 6 })
  await vi.waitFor(() => expect(heard.mock.calls).toEqual([[5], [6]]))
})
