/*
 * Checks what the views read from memory after rows are cached, changes are queued or the book is
 * switched. The shared sign-in runs before each test, which then opens its own tab, fills it and
 * compares the answers. Cursors and revisions are taken before a change, so that the later read
 * shows how the views treat an older state.
 */
import { beforeEach, expect, test } from 'vitest'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { idsOf, lunch, openTab, signIn } from './test-tab'

beforeEach(() => {
  signIn()
})

test('records are listed by time and account, newest first, as copies', async () => {
  const tab = await openTab()
  await tab.cacheServerRows([
    lunch('may', { account_id: 'card', tags: ['同事'] }),
    lunch('may-late', { trans_time: '19:00:00' }),
    lunch('june', { trans_date: '2024-06-01', account_id: 'card' }),
    lunch('last-year', { trans_date: '2023-12-31' }),
    lunch('gone', { is_deleted: 1 }),
  ])
  await tab.cacheServerRows([lunch('elsewhere', { book_id: 'trip' })], 'trip')

  // The row marked as deleted is missing here, and the later time puts may-late before may on the
  // same day.
  expect(idsOf(tab.listBookRows())).toEqual(['june', 'may-late', 'may', 'last-year'])
  expect(idsOf(tab.listBookRows('home', '2024'))).toEqual(['june', 'may-late', 'may'])
  expect(idsOf(tab.listBookRows('home', '2024-05'))).toEqual(['may-late', 'may'])
  expect(idsOf(tab.listBookRows('home', '2024-06-01'))).toEqual(['june'])
  // The card account also holds the June record; the month leaves only the one from May.
  expect(idsOf(tab.listAccountRows('home', 'card', '2024-05'))).toEqual(['may'])
  expect(idsOf(tab.listAllRows())).toContain('elsewhere')

  // The tags are a nested array, so copying the row alone would let this push reach the stored
  // record.
  tab.getActiveRow('may')!.tags!.push('改过')
  expect(tab.getActiveRow('may')!.tags).toEqual(['同事'])
})

test('a record whose deletion waits stays out of sight, also when the server still lists it, until that is refused', async () => {
  const tab = await openTab()
  await tab.cacheServerRows([lunch('a', { version: 1 }), lunch('b')])
  // Taken before the deletion, so the read below reports only what came after it.
  const { cursor } = tab.readRowChanges()
  await tab.enqueueMutation('DELETE', lunch('a', { version: 1 }))
  // Puts the row into the store once more, as a server list that still contains it would.
  const list = () =>
    tab.mutateWithStore((store) =>
      store.transaction(['transactions'], 'readwrite', (transaction) =>
        transaction.put('transactions', lunch('a')),
      ),
    )
  await list()
  expect(tab.getActiveRow('a')).toBeUndefined()
  expect(idsOf(tab.listBookRows())).toEqual(['b'])
  // The key has changed and its row exists again, but the waiting deletion hides it, so it is
  // reported as deleted instead of as a row.
  expect(tab.readRowChanges(cursor)).toMatchObject({ reset: false, rows: [], deleted: ['a'] })
  const [{ sync_id }] = tab.listOutbox() as [OutboxEvent]
  // Rejected events no longer count among the waiting deletions, so the row put back next is
  // visible.
  await tab.recordRejections([{ sync_id, code: 'FORBIDDEN', message: '不能删除' }])
  await list()
  expect(idsOf(tab.listBookRows()).sort()).toEqual(['a', 'b'])
})

test('a reader learns what changed since its cursor, or that it must begin anew', async () => {
  const tab = await openTab()
  await tab.cacheServerRows([lunch('a'), lunch('opening', { is_initial: 1 })])
  const first = tab.readRowChanges()
  // Without a cursor the whole book is read. The opening balance is not shown as a record, so its
  // id lands among the deleted ones.
  expect(first).toMatchObject({ reset: true, rows: [{ id: 'a' }], deleted: ['opening'] })
  expect(tab.isRowCursorCurrent(first.cursor)).toBe(true)

  await tab.enqueueMutation('CREATE', lunch('b'))
  expect(tab.isRowCursorCurrent(first.cursor)).toBe(false)
  const second = tab.readRowChanges(first.cursor)
  expect(second).toMatchObject({ reset: false, rows: [{ id: 'b' }], deleted: [] })

  tab.setActiveBook('trip')
  // The cursor belongs to another book, so its changes can't be told and the reader starts over,
  // here with an empty book.
  expect(tab.readRowChanges(second.cursor)).toMatchObject({ reset: true, rows: [] })
  tab.setActiveBook('home')
  await tab.refreshSession({})
  // The book matches the cursor again; it is the refresh that makes the cursor unusable and brings
  // back both records.
  expect(tab.readRowChanges(second.cursor)).toMatchObject({ reset: true, rows: [{ id: 'a' }, { id: 'b' }] })
})

test('a list of accounts shows what waits to be sent, and takes no outdated answer', async () => {
  const tab = await openTab()
  const cash = { id: 'cash', name: '现金', sort_order: 1, initial_balance: '5.00' }
  await tab.ensureRepositoryReady()
  // Nothing is cached yet, so the fallback supplies the list. With no other balance given, the
  // initial '5.00' becomes the number 5.
  expect(tab.listEntryMetadata('account', () => [cash])).toMatchObject([{ id: 'cash', current_balance: 5 }])

  await tab.cacheEntryMetadata('account', [cash], undefined, 3)
  // Read before the account is queued, so an answer carrying this revision counts as outdated
  // afterwards.
  const revision = tab.getMetadataRevision('account')
  await tab.enqueueMutation('CREATE', { id: 'card', data: { name: '工资卡', sort_order: 0 } }, 'account')
  expect(idsOf(tab.listEntryMetadata('account'))).toEqual(['card', 'cash'])

  // If this empty answer were taken, cash would vanish from the list.
  await tab.cacheEntryMetadata('account', [], revision, 4)
  expect(idsOf(tab.listEntryMetadata('account'))).toEqual(['card', 'cash'])

  // Not awaited yet: the book has to change while the answer is still being stored.
  const late = tab.cacheEntryMetadata('account', [], undefined, 5)
  tab.setActiveBook('trip')
  await expect(late).rejects.toThrow('账本已切换，取消旧资料响应')
})
