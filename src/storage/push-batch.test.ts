import { expect, test } from 'vitest'
import { fitPushBatch, toPushedEvent } from './push-batch'
import { change } from './store/test-ledger'

const event = (notes: string) =>
  change('CREATE', { notes }, 'transaction', { sync_id: 'same', client_timestamp: 1 })
const sizeOf = (...notes: string[]) =>
  Buffer.byteLength(JSON.stringify({ events: notes.map((note) => toPushedEvent(event(note))) }))

const small = 'a'
const large = '早'.repeat(500)

test.each([
  ['as many as allowed', [small, small, small], 2, Infinity, 2],
  ['all when they fit', [small, small], 500, sizeOf(small, small) + 1, 2],
  ['nothing behind one that does not fit', [small, large, small], 500, sizeOf(small, large) - 1, 1],
  ['one that is too large alone', [large, small], 500, 100, 1],
  ['three bytes for a Chinese character', [small, '早', small], 500, sizeOf(small, 'bbb') + 1, 2],
  ['none of none', [], 500, 100, 0],
])('a request takes %s', (_, notes, mostEvents, mostBytes, taken) => {
  expect(fitPushBatch(notes.map(event), mostEvents, mostBytes)).toHaveLength(taken)
})
