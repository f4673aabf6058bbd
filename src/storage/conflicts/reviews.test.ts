/*
 * Runs the two ways in which reviews come about or change without a person's answer, against a
 * ledger opened for each test. The first test refuses events one by one and archives the outbox in
 * between, so it shows that archiving takes everything or nothing. The second puts finished
 * reviews straight into the store and restores them twice.
 */
import { expect, test } from 'vitest'
import { mutate } from '../changes/mutate'
import { rejectEvents } from '../changes/rejections'
import type { ConflictReview } from '../store/conflict-review'
import { BOOK, change, contents, openLedger, record } from '../store/test-ledger'
import { archiveOutbox, conflicts, restoreUnverifiedConflictReviews } from './reviews'

test('only an outbox in which everything was refused is archived', async () => {
  const store = openLedger()
  const events = [change('CREATE', record()), change('CREATE', record())]
  for (const event of events) await mutate(store, event)
  const refuse = (index: number) =>
    rejectEvents(store, [{ sync_id: events[index]!.sync_id, code: 'NO', message: '' }])
  await refuse(0)
  // One event is refused and the other isn't, which is enough to stop the whole move: both must
  // still be in the outbox afterwards.
  await expect(archiveOutbox(store)).rejects.toThrow('待发送或发送结果未确认的操作不能归档')
  expect((await contents(store)).outbox).toHaveLength(2)

  await refuse(1)
  await archiveOutbox(store)
  expect((await contents(store)).outbox).toEqual([])
  const archived = (await conflicts(store)).filter((review) => review.id.startsWith('archive:'))
  expect(archived).toMatchObject([{ state: 'RECOVERY_REQUIRED' }, { state: 'RECOVERY_REQUIRED' }])
})

const review = (id: string, fields: Partial<ConflictReview>): ConflictReview => ({
  id,
  book_id: BOOK,
  state: 'RESOLVED',
  ...fields,
})

test('what an older version decided by itself is opened again', async () => {
  const store = openLedger()
  // Begun a minute ago, which is long enough for the claim to count as stale.
  const dispatch = { id: 'x', started_at: Date.now() - 60_000 }
  await store.transaction(['conflicts'], 'readwrite', (transaction) => {
    transaction.put('conflicts', review('auto', { resolution: 'AUTO_LOCAL_FIRST' }))
    transaction.put('conflicts', review('chosen', { resolution: 'ADOPT_SERVER' }))
    transaction.put('conflicts', review('lost', { event: change('CREATE', {}, 'transaction', { dispatch }) }))
  })
  // Two reviews are rewritten but 1 is returned: `lost` merely loses its claim, and that isn't
  // counted as reopening.
  expect(await restoreUnverifiedConflictReviews(store, BOOK)).toBe(1)
  // The first run replaced the resolution that it searches for, so a second run finds nothing to
  // open.
  expect(await restoreUnverifiedConflictReviews(store, BOOK)).toBe(0)
  // Taken by position, so the reviews must come back in the order auto, chosen, lost.
  const [auto, chosen, lost] = await conflicts(store)
  expect(auto).toMatchObject({ state: 'RECOVERY_REQUIRED', resolution: 'UNVERIFIED_AUTO_RESOLUTION' })
  expect(chosen).toMatchObject({ state: 'RESOLVED' })
  expect(lost!.event).not.toHaveProperty('dispatch')
})
