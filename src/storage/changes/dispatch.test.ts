/*
 * Exercises the life of a claim on queued events: taking it, giving it up, and settling it once
 * the server has said what became of a lost reply. Each test starts with a fresh ledger holding
 * three queued events, two on record `a` and one on record `b`. The tests then read the outbox
 * back from the store, because what matters is which claim was kept there, not only what the call
 * returned.
 */
import { beforeEach, expect, test } from 'vitest'
import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { conflicts } from '../conflicts/reviews'
import type { LocalStore } from '../store/store'
import { change, contents, openLedger, record } from '../store/test-ledger'
import { reconcileDispatch, releaseDispatch, setDispatch, type MutationStatus } from './dispatch'
import { mutate } from './mutate'

let store: LocalStore
let events: OutboxEvent[]

const ignore = () => {}

beforeEach(async () => {
  store = openLedger()
  // The update of `a` has to wait for its creation, whereas `b` depends on neither. So at first
  // only the first and the third event can go.
  const changes = [
    change('CREATE', record({ id: 'a' })),
    change('UPDATE', { id: 'a', notes: '改' }),
    change('CREATE', record({ id: 'b' })),
  ]
  for (const event of changes) await mutate(store, event)
  events = changes
})

const ids = (list: OutboxEvent[]) => list.map((event) => event.sync_id)
const outbox = async () => (await contents(store)).outbox
const claims = async () => new Map((await outbox()).map((event) => [event.sync_id, event.dispatch?.id]))

// Both ways of choosing must agree: with no known outbox the whole store is read, and with
// `lastSeq` 3, matching the three queued events, the page's own list is used.
test.each([
  ['reading the outbox', () => undefined],
  ['knowing it', () => ({ lastSeq: 3, sendable: [events[0]!, events[2]!] })],
])('one attempt sends what can go now, another gets nothing of it (%s)', async (_, known) => {
  const claimed = await setDispatch(store, ids(events), 'first', ignore, known())
  expect(ids(claimed)).toEqual([events[0]!.sync_id, events[2]!.sync_id])
  // The known list still names both events here. What turns the second attempt away is the claim
  // found on the stored events.
  expect(await setDispatch(store, ids(events), 'second', ignore, known())).toEqual([])

  // Releasing under another attempt's id must leave the claim alone, or an event already on its
  // way could be sent twice.
  await releaseDispatch(store, ids(events), 'second')
  expect((await claims()).get(events[0]!.sync_id)).toBe('first')
  await releaseDispatch(store, ids(events), 'first')
  expect([...(await claims()).values()]).toEqual([undefined, undefined, undefined])
})

test('what another page has queued is respected', async () => {
  const rename = change('CREATE', { id: 'new', data: { name: '猫粮', type: 'EXPENSE' } }, 'category')
  await mutate(store, rename)
  const spent = change('CREATE', record({ category_id: 'new' }))
  await mutate(store, spent)
  // The page knows of three events, but five are queued by now, so its list is out of date. The
  // store is read instead, and there the record waits for the category it uses.
  const known = { lastSeq: 3, sendable: [spent] }
  expect(await setDispatch(store, [spent.sync_id], 'x', ignore, known)).toEqual([])
})

/**
 * Passed as the guard, which runs after the claims are written. Throwing there must undo them with
 * the transaction.
 */
const signedOut = () => {
  throw new Failure('账号已切换，未发送旧操作')
}

test('a sign-out before the claim leaves everything unclaimed', async () => {
  await expect(setDispatch(store, ids(events), 'x', signedOut)).rejects.toThrow('账号已切换')
  expect([...(await claims()).values()]).toEqual([undefined, undefined, undefined])
})

// Columns: the state reported, whether the request matched, the result list, then the state and
// claim left in the outbox. An acknowledged event is gone from it, hence two undefined values. An
// unmatched request is blocked even when reported as completed.
test.each<[MutationStatus['state'], boolean, string, string | undefined, string | undefined]>([
  ['COMPLETED', true, 'acked', undefined, undefined],
  ['NOT_RECEIVED', true, 'released', 'PENDING', undefined],
  ['CANCELLED', true, 'cancelled', 'REJECTED', undefined],
  ['FAILED', true, 'cancelled', 'REJECTED', undefined],
  ['PROCESSING', true, 'blocked', 'PENDING', 'lost'],
  ['KEY_MISMATCH', true, 'blocked', 'PENDING', 'lost'],
  ['COMPLETED', false, 'blocked', 'PENDING', 'lost'],
])('after a lost reply %s (matched: %s) means %s', async (state, matched_request, list, left, claim) => {
  const sent = await setDispatch(store, [events[2]!.sync_id], 'lost')
  const { sync_id } = sent[0]!
  const result = await reconcileDispatch(store, sent, [{ sync_id, state, matched_request }], ignore)
  // The computed key comes last, so it replaces the empty list of that name and the other three
  // must stay empty.
  expect(result).toEqual({ acked: [], released: [], cancelled: [], blocked: [], [list]: [sync_id] })

  const event = (await outbox()).find((kept) => kept.sync_id === sync_id)
  expect([event?.state, event?.dispatch?.id]).toEqual([left, claim])
  const isRefused = left === 'REJECTED'
  if (isRefused) expect(event?.rejection).toMatchObject({ code: `MUTATION_${state}` })
  // A refusal takes the created record back out of the rows and leaves one conflict to decide on.
  expect((await contents(store)).rows.some((row) => row.id === 'b')).toBe(!isRefused)
  expect(await conflicts(store)).toHaveLength(isRefused ? 1 : 0)
})

test('an outcome is not applied to an event that another page has changed', async () => {
  const sent = await setDispatch(store, [events[2]!.sync_id], 'lost')
  // Dropping the claim makes the stored event differ from the copy that was sent, which is enough
  // for the whole settlement to be turned down.
  await releaseDispatch(store, ids(sent), 'lost')
  const before = await contents(store)
  const status: MutationStatus = { sync_id: sent[0]!.sync_id, state: 'COMPLETED', matched_request: true }
  await expect(reconcileDispatch(store, sent, [status], ignore)).rejects.toThrow('发送状态已由另一标签修改')
  expect(await contents(store)).toEqual(before)
})
