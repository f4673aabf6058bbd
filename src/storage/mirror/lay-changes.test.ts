import { expect, test } from 'vitest'
import { mutate } from '../changes/mutate'
import { checkpointKey, wholeSeqKey } from '../store/meta-keys'
import type { StoredCheckpoint } from '../store/meta-values'
import { BOOK, change, contents, fed, openLedger, record } from '../store/test-ledger'
import { applyDelta } from './delta'

const checkpoint = { book_id: BOOK, snapshot_id: 's', seq: 3, currency: 'CNY' } as StoredCheckpoint
const account = { entity_type: 'account', payload: { id: 'cash', name: '现金' } }
const many = Array.from({ length: 101 }, (_, index) => fed(index + 4, { id: `${index}` }))

test.each([
  ['a record is laid over the checkpoint', [fed(4, { id: 'a' })], 4, false],
  ['its deletion, too', [fed(4, { id: 'a' }, { action: 'DELETE', payload: null })], 4, false],
  ['what the checkpoint holds already counts as known', [fed(3, { id: 'cash' }, account)], 3, false],
  ['an account needs the next one', [fed(4, { id: 'a' }), fed(5, { id: 'cash' }, account)], 5, true],
  ['so does an amount that is not exact', [fed(4, { id: 'a', amount_minor: undefined })], 4, true],
  ['so do many at once', many, 104, true],
  ['so does a change of a record that is changed here', [fed(4, { id: 'mine' })], 4, true],
  ['so does a server that goes on without saying what happened', [], 90, true],
])('%s', async (_, changes, latestSeq, needsNext) => {
  const store = openLedger()
  await store.trackedTransaction(['meta'], 'readwrite', async ({ meta }) =>
    meta.set(checkpointKey(BOOK), checkpoint),
  )
  await mutate(store, change('CREATE', record({ id: 'mine' })))
  await applyDelta(store, BOOK, changes, latestSeq)
  const { meta } = await contents(store)
  expect(meta[wholeSeqKey(BOOK)] > checkpoint.seq).toBe(needsNext)
})
