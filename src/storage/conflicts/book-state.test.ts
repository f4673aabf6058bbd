/*
 * Takes the revision of one book after each of several writes to a store and compares the results.
 */
import { expect, test } from 'vitest'
import { mutate } from '../changes/mutate'
import { setCursor } from '../mirror/server-mirror'
import { BOOK, change, openLedger, record } from '../store/test-ledger'
import { recoveryRevision } from './book-state'

test('the revision of a book changes with its records and its place in the feed, and with no other book', async () => {
  const store = openLedger()
  const revisions = [await recoveryRevision(store, BOOK)]
  await mutate(store, change('CREATE', record()))
  revisions.push(await recoveryRevision(store, BOOK))
  await setCursor(store, BOOK, 5)
  revisions.push(await recoveryRevision(store, BOOK))
  expect(new Set(revisions).size).toBe(3)
  // The cursors of all books lie in the same meta store, so this holds only while the revision
  // filters them by book.
  await setCursor(store, 'other', 5)
  expect(await recoveryRevision(store, BOOK)).toBe(revisions[2])
})
