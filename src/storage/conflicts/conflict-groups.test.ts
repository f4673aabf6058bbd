/*
 * Checks how refused events, waiting events and open reviews are gathered into the groups that a
 * person decides on, and when a group is blocked. Most tests call the pure builder with hand-made
 * events and reviews; the last one goes through a real store, so that local records and the
 * revision come in too. `queue` gives events their order and their sync ids, '0' onwards, and the
 * expectations and remote changes refer to those ids.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { mutate } from '../changes/mutate'
import { rejectEvents } from '../changes/rejections'
import { applyDelta } from '../mirror/delta'
import type { ConflictReview } from '../store/conflict-review'
import { BOOK, change, fed, openLedger, transfer } from '../store/test-ledger'
import { buildConflictGroups, listConflictGroups } from './conflict-groups'

afterEach(() => void vi.useRealTimers())

/**
 * The beginning of the full message, enough for a match by `toContain`.
 */
const UNSETTLED = '尚有发送结果不确定的原操作'

/** Queues the events in the order given, named by their place. */
const queue = (...events: OutboxEvent[]) =>
  events.map((event, index): OutboxEvent => ({ ...event, sync_id: `${index}`, local_seq: index + 1 }))
const refused = (event: OutboxEvent): OutboxEvent => ({ ...event, state: 'REJECTED' })
const edit = (id: string, fields = {}) => change('UPDATE', { id, version: 1, ...fields })
/**
 * A negative number of seconds puts the start in the future, as a clock that was put back would.
 */
const sent = (event: OutboxEvent, secondsAgo: number): OutboxEvent => ({
  ...event,
  dispatch: { id: 'x', started_at: Date.now() - secondsAgo * 1000 },
})

/**
 * By default the change names no mutation of this device, so it can count as known here only
 * through its version.
 */
const remote = (seq: number, id: string, version: number, sync_id?: string): ConflictReview => ({
  id: `remote:${BOOK}:${seq}`,
  book_id: BOOK,
  entity_id: id,
  remote: fed(seq, { id, version }, { client_mutation_id: sync_id }),
  state: 'REVIEW_REQUIRED',
})

test('changes that merely wait need no decision', () => {
  expect(buildConflictGroups(BOOK, queue(edit('a'), edit('b')), [])).toEqual([])
})

// The last column is the expected reason for blocking, undefined where the group can be decided.
// Order matters in the first two rows: an edit behind the refused one does not block, while the
// same edit in front of it may still be booked by the server and does. The rows with 59 and 60
// seconds lie on either side of the limit at which a dispatch counts as stale.
test.each<[string, OutboxEvent[], ConflictReview[], string | undefined]>([
  ['a refused edit and what was built on it', [refused(edit('a')), edit('a')], [], undefined],
  ['an edit whose outcome is open goes first', [edit('a'), refused(edit('a'))], [], UNSETTLED],
  ['their change meets one that waits', [edit('a')], [remote(5, 'a', 2)], UNSETTLED],
  ['one that is on its way', [sent(edit('a'), 59)], [remote(5, 'a', 2)], '操作仍在发送中'],
  ['one that was never answered', [sent(edit('a'), 60)], [remote(5, 'a', 2)], '发送状态已过期'],
  [
    'one that was sent before the clock was put back',
    [sent(edit('a'), -90)],
    [remote(5, 'a', 2)],
    '发送状态已过期',
  ],
  ['one that was refused', [refused(edit('a'))], [remote(5, 'a', 2)], undefined],
])('%s: one group', (_, events, reviews, blocked) => {
  // The clock stands still from here, so the age of a dispatch does not grow while the groups are
  // built.
  vi.useFakeTimers({ toFake: ['Date'] })
  const groups = buildConflictGroups(BOOK, queue(...events), reviews)
  expect(groups).toMatchObject([
    { key: 'book:transaction:a', entity_ids: ['a'], reviews, can_resolve: !blocked },
  ])
  expect(groups[0]!.events).toHaveLength(events.length)
  // Any text contains the empty string, so for rows without a reason the proof is `can_resolve`
  // above.
  expect(groups[0]!.blocked_reason ?? '').toContain(blocked ?? '')
})

// The first row is known by version, since the waiting edit already builds on 2. In the second the
// next waiting edit has version 1, and the match is by its sync id '0'.
test.each([
  ['the echo of an own earlier edit', [edit('a', { version: 2 })], remote(5, 'a', 2)],
  [
    'the echo of an edit whose reply was lost',
    [edit('a'), edit('a', { version: 2 })],
    remote(5, 'a', 2, '0'),
  ],
])('%s needs no decision, but stays with one that is needed', (_, events, review) => {
  expect(buildConflictGroups(BOOK, queue(...events), [review])).toEqual([])
  // The refused edit now takes the id '0' and moves the others up. In the first row the review is
  // still known and joins the group that the refusal opened; in the second it no longer matches
  // the next waiting edit and opens the group itself.
  const [group] = buildConflictGroups(BOOK, queue(refused(edit('a')), ...events), [review])
  expect(group).toMatchObject({ reviews: [review], latest_remote: [{ seq: 5 }] })
})

const category = (payload: object) => change('UPDATE', payload, 'category')

test('categories that one event names are settled together', () => {
  // The refused event names b and a, which puts both in one group and draws in the waiting edit of
  // b. The edit of c shares no id with it and gets no group.
  const events = queue(
    refused(category({ id: 'b', orders: [{ id: 'b' }, { id: 'a' }] })),
    category({ id: 'b', data: { name: '新' } }),
    category({ id: 'c', data: { name: '别的' } }),
  )
  expect(buildConflictGroups(BOOK, events, [])).toMatchObject([
    { key: 'book:category:a', entity_ids: ['a', 'b'], active_sync_ids: ['0', '1'] },
  ])
})

test('that the server deleted both records of a transfer is one matter with the change made here', () => {
  const legs = { id: 'out', related_ids: ['out', 'in'], type: 'TRANSFER', batch_id: 'batch' }
  // A deletion has no payload and so no batch_id of its own; it is the refused change, with its
  // related_ids, that ties both records to the batch.
  const gone = ['out', 'in'].map((id, index): ConflictReview => {
    const review = remote(index + 5, id, 2)
    return { ...review, remote: { ...review.remote!, action: 'DELETE', payload: null } }
  })
  const groups = buildConflictGroups(BOOK, queue(refused(change('UPDATE', legs))), gone)
  expect(groups).toMatchObject([{ key: 'book:transaction:batch:batch', reviews: gone, can_resolve: true }])
})

test('a refused adjustment is a matter of its account', () => {
  const events = queue(refused(change('CREATE', { account_id: 'cash' }, 'account_adjust')))
  expect(buildConflictGroups(BOOK, events, [])).toMatchObject([
    { key: 'book:account_adjust:cash', entity_ids: ['cash'] },
  ])
})

test('nothing has to be decided before something else', () => {
  const newAccount = refused(change('CREATE', { id: 'new' }, 'account'))
  // The edit of a uses the account whose creation was refused, so it is held up by that decision.
  // Held-up events are exempt from the rule that a waiting event blocks; without this the second
  // group would have to wait for the first.
  const groups = buildConflictGroups(BOOK, queue(newAccount, edit('a', { account_id: 'new' })), [
    remote(5, 'a', 2),
  ])
  expect(groups).toMatchObject([
    { key: 'book:account:new', can_resolve: true },
    { key: 'book:transaction:a', can_resolve: true },
  ])
})

test('an archived change is known from its review alone', () => {
  // The outbox is empty, so the event is taken from the review, and no sync id counts as active.
  const event = refused(edit('a'))
  const review: ConflictReview = {
    id: `archive:${event.sync_id}`,
    book_id: BOOK,
    event,
    state: 'RECOVERY_REQUIRED',
  }
  expect(buildConflictGroups(BOOK, [], [review])).toMatchObject([
    { events: [event], active_sync_ids: [], can_resolve: true },
  ])
})

test('a group holds its records, and its revision changes with each of them', async () => {
  const store = openLedger()
  const legs = [transfer(), { ...transfer(), id: 'in' }].map((leg, index) =>
    fed(index + 1, { ...leg, version: 1, amount: 12.5 }),
  )
  const event = change('DELETE', transfer({ version: 1 }))
  await mutate(store, event)
  await rejectEvents(store, [{ sync_id: event.sync_id, code: 'NO', message: '' }])
  const [before] = await listConflictGroups(store, BOOK)
  expect(before).toMatchObject({ key: 'book:transaction:batch:batch', entity_ids: ['out'] })

  // The entity ids named just one record of the transfer; the other is found by its batch.
  await applyDelta(store, BOOK, legs, 2)
  const [after] = await listConflictGroups(store, BOOK)
  expect(after!.local_records.map((row) => row.id)).toEqual(['in', 'out'])
  expect(after!.revision).not.toBe(before!.revision)
  // Reading again without a write gives an equal group, revision included, so a decision stays
  // valid until something changes.
  expect(await listConflictGroups(store, BOOK)).toEqual([after])
})
