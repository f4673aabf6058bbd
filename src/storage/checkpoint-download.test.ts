/*
 * Drives the paged download of a book's financial sum through a test tab, with page readers that
 * stand in for the server. Pages are staged one by one and become the held checkpoint only after
 * the last, so the tests break off, switch books or change a record between pages. They then look
 * at the checkpoint id and the projection intents to see what took effect.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { Failure } from '@/base/failure'
import type { FinancialCheckpointPage } from '@/protocol/downloads'
import { lunch, openTab, signIn } from './test-tab'

beforeEach(() => {
  signIn()
})

const fact = (id: string) => ({
  id,
  book_id: 'home',
  currency: 'CNY',
  type: 'EXPENSE' as const,
  amount_minor: 1250,
  trans_date: '2024-05-01',
  version: 1,
  posting_effects: { cash: '-1250' },
})

/** The server's sum of two records, a page for each. */
const page = (cursor: string | null): FinancialCheckpointPage => ({
  book_id: 'home',
  snapshot_id: 's1',
  seq: 9,
  currency: 'CNY',
  total: 2,
  rows: [fact(cursor ?? 'a')],
  has_more: !cursor,
  next_cursor: cursor ? null : 'b',
  accounts: [{ id: 'cash', book_id: 'home', name: '现金', initial_balance_minor: 0 }],
})

test('the sum of a book is taken over when all of it is here', async () => {
  const tab = await openTab()
  const { sync_id } = await tab.enqueueMutation('CREATE', lunch('c'))
  expect(tab.getProjectionInputs()).toMatchObject({
    intents: [{ kind: 'transaction', id: 'c', acked: false }],
    events: [{ sync_id }],
    checkpointId: undefined,
    requiredSeq: 0,
    settled: {},
  })
  // The first page is staged and the second fails. Activation comes after the loop, so no
  // checkpoint id may appear.
  const cut = tab.downloadFinancialCheckpoint(async (cursor) => {
    if (cursor) throw new Failure('财务基线暂不可用')
    return page(cursor)
  })
  await expect(cut).rejects.toThrow('财务基线暂不可用')
  expect(tab.getCheckpointId()).toBeUndefined()

  // A null cursor gives row `a` and next cursor `b`; that one gives row `b` and no further cursor,
  // which ends the loop.
  const checkpoint = await tab.downloadFinancialCheckpoint(async (cursor) => page(cursor))
  expect(checkpoint?.rows.map((row) => row.id)).toEqual(['a', 'b'])
  expect(tab.getCheckpointId()).toBe('s1')
  // The sum was made at sequence 9. Asking for 12 raises the requirement but leaves `s1` as the
  // held checkpoint.
  await tab.raiseRequiredFinancialSeq(12)
  expect(tab.getProjectionInputs()).toMatchObject({ checkpointId: 's1', requiredSeq: 12 })
})

test('an unchanged sum is not downloaded again, and a late one is dropped', async () => {
  const tab = await openTab()
  // This answer is accepted only for the first page; on a later one the download throws.
  const unchanged = vi.fn(async () => tab.CHECKPOINT_UNCHANGED as never)
  expect(await tab.downloadFinancialCheckpoint(unchanged)).toBeNull()

  // The book changes while the page is being read, so the guard right after the read throws before
  // anything is staged.
  const late = tab.downloadFinancialCheckpoint(async (cursor) => {
    tab.setActiveBook('trip')
    return page(cursor)
  })
  await expect(late).rejects.toThrow('账号或账本已切换')
  tab.setActiveBook('home')
  expect(await tab.loadFinancialCheckpoint()).toBeNull()
})

test('a record that changes again while the sum downloads keeps its newest state over it', async () => {
  const tab = await openTab()
  const book = async (action: 'CREATE' | 'UPDATE', record: object) =>
    tab.acknowledgeEvents([(await tab.enqueueMutation(action, record)).sync_id])
  await book('CREATE', lunch('c'))

  // What counts as settled is read before the first page. The edit is acknowledged during that
  // page, too late for this sum to cover it, so its intent must outlive the activation.
  await tab.downloadFinancialCheckpoint(async (cursor) => {
    if (!cursor) await book('UPDATE', { id: 'c', notes: '改过' })
    return page(cursor)
  })
  expect(tab.getProjectionInputs().intents).toMatchObject([{ id: 'c', row: { notes: '改过' }, acked: true }])

  // This download starts after the edit was acknowledged, so the new sum may replace the intent.
  await tab.downloadFinancialCheckpoint(async (cursor) => ({ ...page(cursor), snapshot_id: 's2' }))
  expect(tab.getProjectionInputs().intents).toEqual([])
})
