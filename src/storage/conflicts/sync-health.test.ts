/*
 * Brings one ledger into a state where each count has something to count, then compares the result
 * of `syncHealth` as a whole. It is asked once with the outbox read from the store and once with
 * the outbox handed in, and both must agree.
 */
import { expect, test } from 'vitest'
import { setDispatch } from '../changes/dispatch'
import { mutate } from '../changes/mutate'
import { rejectEvents } from '../changes/rejections'
import { saveAttachments } from '../store/attachments'
import { storageCounts } from '../store/stored-records'
import { BOOK, change, contents, image, openLedger, record } from '../store/test-ledger'
import { syncHealth } from './sync-health'

test('the counts tell what the server lacks and what waits for a decision', async () => {
  const store = openLedger()
  expect(await syncHealth(store)).toEqual({
    reviewCount: 0,
    reviewBooks: [],
    heldUpCount: 0,
    unknownCount: 0,
    totalCount: 0,
    attachmentCount: 0,
  })

  const events = ['a', 'b', 'c'].map((id) => change('CREATE', record({ id })))
  // Builds on the creation of b, so refusing that creation holds this update up.
  events.push(change('UPDATE', { ...record({ id: 'b' }), notes: '晚饭' }))
  for (const event of events) await mutate(store, event)
  await saveAttachments(store, [image('a')], () => {})
  await setDispatch(store, [events[0]!.sync_id], 'x')
  await rejectEvents(store, [{ sync_id: events[1]!.sync_id, code: 'NO', message: '' }])
  // The total is 4 events and 1 pending image. Held up is 1, because the refused event itself is
  // subtracted; unknown is 1, the dispatched a.
  const health = {
    reviewCount: 1,
    reviewBooks: [BOOK],
    heldUpCount: 1,
    unknownCount: 1,
    totalCount: 5,
    attachmentCount: 1,
  }
  expect(await syncHealth(store)).toEqual(health)
  expect(await syncHealth(store, (await contents(store)).outbox)).toEqual(health)
  // The book given narrows `book_transactions` alone; the other two counts span all books.
  expect(await storageCounts(store, 'other')).toEqual({ transactions: 2, book_transactions: 0, outbox: 4 })
})
