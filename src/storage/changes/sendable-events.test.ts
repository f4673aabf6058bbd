/*
 * Checks which queued events `selectSendableEvents` lets go, and the ordering and naming helpers
 * it relies on. Small builders make events, `queue` gives them their place as both `sync_id` and
 * `local_seq`, and the table compares the chosen places with an expected string. Because places
 * start at 0 but sequence numbers at 1, event `0` has `local_seq` 1.
 */
import { expect, test } from 'vitest'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { change } from '../store/test-ledger'
import { compareOutboxEvents, eventEntityIds } from './outbox-order'
import { selectSendableEvents } from './sendable-events'

/** Queues the events in the order given, named by their place. */
const queue = (...events: OutboxEvent[]) =>
  events.map((event, index): OutboxEvent => ({ ...event, sync_id: `${index}`, local_seq: index + 1 }))

const spend = (id: string, fields: object = {}) => change('CREATE', { id, ...fields })
const adjust = (account_id: string) => change('CREATE', { account_id }, 'account_adjust')
const category = (action: OutboxEvent['action'], id: string, fields: object = {}) =>
  change(action, { id, ...fields }, 'category')
const refused = (event: OutboxEvent): OutboxEvent => ({ ...event, state: 'REJECTED' })
/**
 * The selection looks only at whether `dispatch` is present, so its contents don't matter here.
 */
const claimed = (event: OutboxEvent): OutboxEvent => ({ ...event, dispatch: { id: 'x', started_at: 0 } })

// Each row holds a title, the queue and the places that may go, separated by spaces; an empty
// string means that nothing may. Order in the queue does not always decide: a record waits for a
// new category even if that was queued after it. In the row expecting `1 3`, the refused
// adjustment 0 is the first financial event, so adjustment 2 waits for it. Adjustment 2 is then
// held up itself and does not count as one that will leave, so record 3 can go.
test.each<[string, OutboxEvent[], string]>([
  ['one record after the other', [spend('a'), spend('b')], '0 1'],
  ['the second change of a record waits', [spend('a'), change('UPDATE', { id: 'a' })], '0'],
  [
    'a refused change holds back the next',
    [refused(spend('a')), change('UPDATE', { id: 'a' }), spend('b')],
    '2',
  ],
  ['so does one on its way', [claimed(spend('a')), change('UPDATE', { id: 'a' })], ''],
  [
    'both legs of a transfer are one entity',
    [spend('out', { batch_id: 't' }), change('UPDATE', { id: 'in', batch_id: 't' })],
    '0',
  ],
  ['a record waits for its new category', [spend('a', { category_id: 'c' }), category('CREATE', 'c')], '1'],
  ['also when that was refused', [spend('a', { category_id: 'c' }), refused(category('CREATE', 'c'))], ''],
  [
    'a new order of categories holds back no record',
    [category('UPDATE', 'c', { orders: [{ id: 'c' }] }), spend('a', { category_id: 'c' })],
    '0 1',
  ],
  [
    'changes of one category go in order, whichever entry names it',
    [category('UPDATE', 'c'), category('UPDATE', 'd', { orders: [{ id: 'd' }, { id: 'c' }] })],
    '0',
  ],
  ['a category goes after its records', [spend('a', { category_id: 'c' }), category('DELETE', 'c')], '0'],
  ['an adjustment waits for every earlier record', [spend('a'), adjust('cash')], '0'],
  ['later records wait for the adjustment', [adjust('cash'), spend('a'), adjust('bank')], '0'],
  [
    'a refused adjustment waits alone',
    [refused(adjust('cash')), spend('a'), adjust('bank'), spend('b')],
    '1 3',
  ],
  [
    'so does one that was counted with what was refused',
    [refused(spend('a')), adjust('cash'), spend('b', { category_id: 'c' }), category('DELETE', 'c')],
    '2',
  ],
  [
    'or with a record whose account was refused',
    [
      refused(change('CREATE', { id: 'n' }, 'account')),
      spend('a', { account_id: 'n' }),
      adjust('cash'),
      spend('b'),
    ],
    '3',
  ],
  [
    'a refused change of a category holds back no record, nor do later ones of the same',
    [refused(category('UPDATE', 'c')), category('UPDATE', 'c'), spend('a', { category_id: 'c' })],
    '2',
  ],
  [
    'a category can go that only a refused record names',
    [refused(spend('a', { category_id: 'c' })), category('DELETE', 'c')],
    '1',
  ],
  [
    'a transfer waits for a new account',
    [
      change('CREATE', { id: 'n' }, 'account'),
      spend('out', { account_id: 'bank', transfer: { id: 'in', account_id: 'n' } }),
    ],
    '0',
  ],
])('%s', (_, events, sendable) => {
  // Reversed input shows that the selection sorts by `local_seq` itself. Joining the names without
  // sorting them also checks the order of the result.
  const chosen = selectSendableEvents(queue(...events).reverse())
  expect(chosen.map((event) => event.sync_id).join(' ')).toBe(sendable)
})

// Dependencies are gathered per book, so the adjustment holds back only later records of its own
// book.
test('another book waits for nothing here', () => {
  const events = queue(adjust('cash'), { ...spend('a'), book_id: 'other' })
  expect(selectSendableEvents(events)).toHaveLength(2)
  // The given ids narrow the result, while the waiting rules are still worked out from all events.
  expect(selectSendableEvents(events, ['1']).map((event) => event.sync_id)).toEqual(['1'])
})

const numbered = (sync_id: string, local_seq?: number, client_timestamp = 5) =>
  change('CREATE', {}, 'transaction', { sync_id, local_seq, client_timestamp })

test('events go by their number, then their time, then their name', () => {
  // A missing number counts as 0, so `d` with 1 comes last. `b` and `c` tie on number and time and
  // fall back to their names; `a` follows them because its time is 6, not 5.
  const sorted = [numbered('d', 1), numbered('c'), numbered('b'), numbered('a', undefined, 6)].sort(
    compareOutboxEvents,
  )
  expect(sorted.map(({ sync_id }) => sync_id)).toEqual(['b', 'c', 'a', 'd'])
})

test('an event names each record that it changes once', () => {
  // The event's own id comes first; the repeated `in` and the empty id are dropped.
  expect(eventEntityIds(change('DELETE', { id: 'in', related_ids: ['out', 'in', ''] }))).toEqual([
    'in',
    'out',
  ])
})
