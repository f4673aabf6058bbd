/*
 * Follows changes from the outbox to the server and back, with tabs that share one user's ledger.
 * A change is leased by `beginDispatch`, then booked, refused, released, or left without an answer
 * until the server is asked about it. Several tests let time pass, switch the login, or write
 * through a bare `LocalStore`, to show that the ledger decides and not what a tab remembers.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { listen } from '@/platform/events'
import { acknowledge } from './changes/acknowledge'
import { mutate } from './changes/mutate'
import { LocalStore } from './store/store'
import { change } from './store/test-ledger'
import { idsOf, lunch, openTab, signIn } from './test-tab'
import type { StatusQuestion } from './delivery'

let userId = ''

beforeEach(() => {
  userId = signIn()
})

/**
 * Freezes `Date.now` at an offset from the present; timers go on as before. A negative offset
 * turns the clock back.
 */
const turnClock = (ms: number) => {
  const now = Date.now()
  const clock = vi.spyOn(Date, 'now').mockReturnValue(now + ms)
  onTestFinished(() => clock.mockRestore())
}
const sentLongAgo = () => turnClock(60_000)

test('what one page sends no other page sends, until it is given back', async () => {
  const [here, there] = [await openTab(), await openTab()]
  const { sync_id } = await here.enqueueMutation('CREATE', lunch('a'))
  await there.ensureRepositoryReady()

  const lease = await here.beginDispatch([sync_id])
  expect(lease.events).toEqual([
    {
      sync_id,
      action: 'CREATE',
      entity_type: 'transaction',
      payload: expect.objectContaining({ id: 'a' }),
      client_timestamp: expect.any(Number),
    },
  ])
  // The event is still in the outbox, but its claim keeps it out of the next batch, even on the
  // page that made the claim.
  expect(here.selectOutboxBatch()).toEqual([])
  // Asking for the event by its id doesn't get round the claim either.
  expect((await there.beginDispatch([sync_id])).events).toEqual([])

  await lease.release()
  expect(here.selectOutboxBatch()).toMatchObject([{ payload: { id: 'a' } }])
  // The other tab learns of the release by a broadcast, which arrives some time later, hence the
  // wait.
  await vi.waitFor(() => expect(there.countSendableEvents()).toBe(1))
})

test('a booked change leaves the outbox, a refused one waits for a decision or for the next try', async () => {
  const tab = await openTab()
  const changes = []
  for (const id of ['booked', 'refused', 'later'])
    changes.push(await tab.enqueueMutation('CREATE', lunch(id)))
  const [booked, refused, later] = changes.map((event) => event.sync_id)
  const lease = await tab.beginDispatch([booked!, refused!, later!])
  const heard = vi.fn()
  onTestFinished(listen('sync:conflicts_changed', ({ detail }) => heard(detail)))

  await tab.acknowledgeEvents([booked!])
  await tab.recordRejections([
    { sync_id: refused!, code: 'FORBIDDEN', message: '没有权限' },
    { sync_id: later!, code: 'SERVER_BUSY', message: '稍后再试' },
  ])
  // Release looks for events that still carry this dispatch id, so the answers recorded before it
  // stand.
  await lease.release()

  expect(idsOf(tab.listBookRows())).toEqual(['later', 'booked'])
  expect(tab.getActiveRow('booked')).toMatchObject({ sync_status: 'synced' })
  // The code decides: FORBIDDEN is final and needs a decision, while SERVER_BUSY leaves the event
  // pending with one more try counted.
  expect(tab.listOutbox()).toMatchObject([{ state: 'REJECTED' }, { state: 'PENDING', retry_count: 1 }])
  expect(tab.countSendableEvents()).toBe(1)
  // The count is the number of refusals handed in, so it includes the one that will be tried
  // again.
  expect(heard).toHaveBeenCalledWith({ user_id: userId, count: 2 })
  // The booked event is gone from the outbox, which leaves the refused one and the one to be
  // retried.
  expect(await tab.getSyncHealth()).toMatchObject({ reviewCount: 1, unknownCount: 0, totalCount: 2 })
})

test('a page that signs out while it sends gives the changes back', async () => {
  const tab = await openTab()
  const { sync_id } = await tab.enqueueMutation('CREATE', lunch('a'))
  const lease = await tab.beginDispatch([sync_id])
  window.dispatchEvent(new Event('auth:logout'))
  signIn()
  // The login has changed since the lease was taken, so release opens the ledger of the lease's
  // own user instead of the current session's.
  await lease.release()
  signIn(userId)
  await tab.ensureRepositoryReady()
  expect(tab.countSendableEvents()).toBe(1)
})

test('the server is asked about a change that was sent a minute ago and never answered', async () => {
  const tab = await openTab()
  const events = [
    await tab.enqueueMutation('CREATE', lunch('arrived')),
    await tab.enqueueMutation('CREATE', lunch('lost')),
  ]
  const [arrived, lost] = events.map((event) => event.sync_id)
  await tab.beginDispatch([arrived!, lost!])
  const told = { matched_request: true, request_hash: '' }
  const ask = vi.fn<StatusQuestion>(async (bookId) => ({
    book_id: bookId,
    results: [
      { ...told, sync_id: arrived!, state: 'COMPLETED' },
      { ...told, sync_id: lost!, state: 'NOT_RECEIVED' },
    ],
  }))
  // Sent just now, so nothing is stale yet, and the empty result comes back without a question.
  expect(await tab.reconcileStaleDispatch('home', ask)).toMatchObject({ acked: [], released: [] })
  expect(ask).not.toHaveBeenCalled()

  sentLongAgo()
  // A reply about another book than the one asked for is rejected before anything is settled, so
  // both events are still there for the next question.
  ask.mockResolvedValueOnce({ book_id: 'trip', results: [] })
  await expect(tab.reconcileStaleDispatch('home', ask)).rejects.toThrow(
    '账号、账本或操作状态已变化，请重新查询',
  )
  // COMPLETED takes the event out as booked; NOT_RECEIVED lifts the claim, so the event can be
  // sent again.
  expect(await tab.reconcileStaleDispatch('home', ask)).toMatchObject({ acked: [arrived], released: [lost] })
  // Without the `cancel` option the server is merely asked, not told to refuse.
  expect(ask).toHaveBeenLastCalledWith('home', [expect.anything(), expect.anything()], false)
  expect(tab.selectOutboxBatch()).toMatchObject([{ payload: { id: 'lost' } }])
})

test('a change that was on its way while the clock was ahead is asked about all the same', async () => {
  const tab = await openTab()
  const { sync_id } = await tab.enqueueMutation('CREATE', lunch('a'))
  await tab.beginDispatch([sync_id])
  // The dispatch now seems to begin an hour in the future. Measured by elapsed time alone, it
  // would not count as stale for more than an hour.
  turnClock(-3_600_000)
  expect(tab.listStaleDispatches()).toMatchObject([{ sync_id }])
})

test('what a page saved or settled just before it was closed is noticed by the others', async () => {
  const tab = await openTab()
  const { sync_id } = await tab.enqueueMutation('CREATE', lunch('sent'))
  await tab.beginDispatch([sync_id])
  // A bare store writes to the ledger but tells no other page, just like a page closed too early.
  const closed = new LocalStore(userId)
  await acknowledge(closed, [sync_id])
  sentLongAgo()
  const ask = vi.fn()
  // The tab still remembers the event as unanswered, rereads it from the ledger, finds it settled,
  // and so has nothing to ask.
  expect(await tab.reconcileStaleDispatch('home', ask)).toMatchObject({ blocked: [] })
  expect(ask).not.toHaveBeenCalled()

  // The book is replaced because the rows below are listed for `home`.
  await mutate(closed, { ...change('CREATE', lunch('saved')), book_id: 'home' })
  // Must come before the next two checks: it notices that the ledger holds 1 event and memory 0,
  // and reads again.
  expect(await tab.getSyncHealth()).toMatchObject({ totalCount: 1 })
  expect(tab.countSendableEvents()).toBe(1)
  expect(idsOf(tab.listBookRows())).toEqual(['sent', 'saved'])
})
