import { beforeEach, expect, test, vi } from 'vitest'
import type { Capabilities } from '@/protocol/recovery-snapshot'
import { setActiveBook } from '@/storage/active-book'
import { listOutbox } from '@/storage/outbox'
import { readPast } from '@/storage/past'
import { withSessionStore } from '@/storage/session'
import { allAttachments, saveAttachments } from '@/storage/store/attachments'
import { pastKey } from '@/storage/store/meta-keys'
import { image } from '@/storage/store/test-ledger'
import { isBookDownloaded, listBookRows } from '@/storage/views'
import { removeBookHere } from '../books/left-book'
import { createTransaction, updateTransaction } from '../records/entries'
import { emptyDevice, refusal, signInHere } from '../test-household'
import { agreeOnPast } from './past'
import { runSyncCycle } from './sync-cycle'
import { useSyncStatus } from './sync-status'
import { lineCut, startSyncServer } from './test-sync-server'

const LUNCH = { type: 'EXPENSE', amount: '12.50', trans_date: '2024-05-06', notes: '午饭' } as const

let server: ReturnType<typeof startSyncServer>

/** The server has nothing left to bring back, and lists an empty book. */
function answerBringingBack(wanted: string[] = []) {
  answerAbout(false)
  server.answers['POST /api/sync/past/entries'] = () => ({ status: 'ok' })
  server.answers['POST /api/sync/past/wanted'] = () => ({ wanted })
  server.answers['POST /api/sync/past/records'] = () => ({ status: 'ok' })
}

const asked = () => server.sent.filter(({ path }) => path === '/api/sync/past').map(({ query }) => query)

function answerAbout(
  is_known: boolean,
  capabilities: Capabilities = { view: true, add: true, edit: true, delete: true },
) {
  server.answers['GET /api/sync/past'] = () => ({
    book_id: 'book-1',
    past: server.past,
    is_known,
    capabilities,
  })
}

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  emptyDevice()
  await signInHere()
  server = startSyncServer()
  server.past = 'first'
  await createTransaction(LUNCH)
  expect(await runSyncCycle()).toBe(true)
  server.sent.length = 0
})

test('only a past that is new to the device is a reason to ask, once', async () => {
  server.past = 'second'
  answerAbout(true)
  await createTransaction(LUNCH)
  expect(await runSyncCycle()).toBe(true)
  expect(await runSyncCycle()).toBe(true)
  expect(asked()).toEqual([{ book_id: 'book-1', known: 'first' }])
  expect(server.feed).toHaveLength(2)
})

test('a device that was last in step with a server without pasts asks, too', async () => {
  await withSessionStore((store) =>
    store.trackedTransaction(['meta'], 'readwrite', async ({ meta }) => meta.delete(pastKey('book-1'))),
  )
  server.past = 'second'
  answerBringingBack()
  await runSyncCycle()
  expect(asked()).toEqual([{ book_id: 'book-1', known: 'none' }])
  expect(server.paths()).toContain('past/wanted')
})

test('a reply from before the server went back counts for nothing', async () => {
  server.past = 'third'
  answerAbout(true)
  await expect(agreeOnPast('book-1', 'second')).rejects.toThrow('云端刚刚重新启动')
  await agreeOnPast('book-1', 'third')
  expect(asked()).toHaveLength(1)
})

test('what the server has lost is brought back, then all is taken anew, and only then is it settled', async () => {
  const [lunch] = listBookRows()
  await updateTransaction(lunch!.id, { notes: '午饭和咖啡' })
  server.past = 'second'
  answerBringingBack([lunch!.id])
  const dinner = { ...lunch!, id: 'dinner', notes: '晚饭', version: 1 }
  const page = { book_id: 'book-1', snapshot_id: 's', anchor_seq: 9, observed_seq: 9, has_more: false }

  server.answers['GET /api/sync/bootstrap'] = lineCut
  expect(await runSyncCycle()).toBe(false)
  expect([isBookDownloaded(), listBookRows().length]).toEqual([true, 1])
  expect(server.feed).toHaveLength(1)

  server.answers['GET /api/sync/bootstrap'] = () => ({ ...page, rows: [lunch, dinner] })
  await runSyncCycle()
  const brought = server.sent.filter(({ path }) => path.endsWith('past/records'))
  // With the version that the waiting change names.
  expect(brought.at(-1)!.body.records).toMatchObject([{ id: lunch!.id, version: 1, notes: '午饭和咖啡' }])
  expect(asked().every(({ known }) => known === 'first')).toBe(true)
  expect(server.feed).toMatchObject([{}, { action: 'UPDATE', entity_id: lunch!.id }])
  expect(
    listBookRows()
      .map(({ notes }) => notes)
      .sort(),
  ).toEqual(['午饭和咖啡', '晚饭'])

  server.sent.length = 0
  expect(await runSyncCycle()).toBe(true)
  expect(server.paths()).toEqual(['delta'])
})

test('whoever may not add any more keeps what they had recorded until the server has it', async () => {
  const [own] = listBookRows()
  const row = { ...own!, id: 'hers', creator_id: 'mother', version: 1 }
  server.feed.push({ seq: 9, entity_type: 'transaction', entity_id: 'hers', action: 'CREATE', payload: row })
  await runSyncCycle()
  server.past = 'second'
  answerBringingBack([own!.id])
  answerAbout(false, { view: true, edit: false, delete: false })
  expect(await runSyncCycle()).toBe(false)
  const { refusals } = useSyncStatus()
  expect([refusals.value['book-1'], listBookRows().length]).toEqual([expect.stringContaining('管理员'), 2])
  const named = server.sent.find(({ path }) => path.endsWith('past/wanted'))!.body.records
  expect(named).toEqual([{ id: own!.id, version: 1 }])

  answerBringingBack()
  answerAbout(false, { view: true, edit: false, delete: false })
  await runSyncCycle()
  expect(refusals.value).toEqual({})
})

test('the changes of a book that the server does not know wait, and the others go', async () => {
  await createTransaction(LUNCH)
  setActiveBook('book-2')
  await createTransaction({ ...LUNCH, notes: '别处' })
  server.past = 'second'
  server.answers['GET /api/sync/past'] = () => refusal(403, { detail: '您不是这个账本的成员' })
  await runSyncCycle()
  expect(server.feed.map(({ payload }) => payload.notes)).toEqual(['午饭', '别处'])
  expect(listOutbox()).toMatchObject([{ book_id: 'book-1', state: 'PENDING' }])
  const { refusals } = useSyncStatus()
  expect(refusals.value).toEqual({ 'book-1': '您不是这个账本的成员' })

  answerAbout(true)
  await runSyncCycle()
  expect([refusals.value, listOutbox()]).toEqual([{}, []])
})

test('whoever had to leave a book, and is in again since the server went back, sends its pictures again', async () => {
  const picture = { ...image('receipt'), book_id: 'book-1', status: 'READY' } as const
  await withSessionStore((store) => saveAttachments(store, [picture], () => {}))
  await removeBookHere('book-1')
  // For a while they are in it again, and have another one open.
  setActiveBook('book-2')
  server.past = 'second'
  answerAbout(true)
  await agreeOnPast('book-1', 'second')

  setActiveBook('book-1')
  server.past = 'third'
  answerBringingBack()
  await runSyncCycle()
  expect(asked().at(-1)).toEqual({ book_id: 'book-1', known: 'second' })
  expect(await withSessionStore(allAttachments)).toMatchObject([{ digest: 'receipt', status: 'PENDING' }])
})

test('with the open book the server gets the others back, too: once, even if the first time is cut off', async () => {
  server.answers['GET /api/books'] = () =>
    ['book-1', 'book-2'].map((id) => ({ id, name: id, currency: 'CNY' }))
  setActiveBook('book-2')
  await createTransaction({ ...LUNCH, notes: '别处' })
  await runSyncCycle()
  answerBringingBack()
  const capabilities = { view: true, add: true, edit: true, delete: true }
  server.answers['GET /api/sync/past'] = () => {
    const { book_id, known } = server.sent.at(-1)!.query
    return { book_id, past: server.past, is_known: known !== 'first', capabilities }
  }
  const page = { snapshot_id: 's', anchor_seq: 9, observed_seq: 9, rows: [], has_more: false }
  const download = vi.fn(() => ({ ...page, book_id: server.sent.at(-1)!.query.book_id }))
  server.answers['GET /api/sync/bootstrap'] = download
  const wanted = vi.fn(async () => ({ wanted: [] }))
  server.answers['POST /api/sync/past/wanted'] = wanted
  wanted.mockResolvedValueOnce({ wanted: [] }).mockImplementationOnce(lineCut)

  server.past = 'second'
  await runSyncCycle()
  await vi.waitFor(() => expect(wanted).toHaveBeenCalledTimes(2))
  for (const past of ['second', 'third', 'fourth']) {
    server.past = past
    await runSyncCycle()
    await vi.waitFor(async () => expect(await readPast('book-1')).toContain(past))
  }
  expect([wanted.mock.calls.length, download.mock.calls.length]).toEqual([3, 1])
  // Its owner turns to it.
  setActiveBook('book-1')
  await runSyncCycle()
  expect([wanted.mock.calls.length, download.mock.calls.length]).toEqual([3, 2])
  expect(await readPast('book-1')).toBe('fourth')
})
