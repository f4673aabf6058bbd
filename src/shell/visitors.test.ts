import { beforeEach, expect, test, vi } from 'vitest'
import { listVisitors, noteVisitor } from '@/link/login/visitors'
import { emptyDevice } from '@/link/test-household'
import { inTransaction, openDatabase } from '@/platform/database'
import { LocalStore } from '@/storage/store/store'
import { hasDraftsToSend } from './errands'
import { clearVisitors } from './visitors'

const page = vi.hoisted(() => ({ webEntry: '' }))

vi.mock('@/platform/run-mode', async (original) => ({
  ...(await original<object>()),
  get WEB_ENTRY_ID() {
    return page.webEntry
  },
}))

/** The tab in which a visitor signs in is closed by the time that anybody asks. */
const locks = { request: (_name: string, _way: object, work: (lock: object) => unknown) => work({}) }

beforeEach(() => {
  emptyDevice()
  vi.stubGlobal('navigator', { locks })
  page.webEntry = 'x'.repeat(24)
})

type Table = 'outbox' | 'conflicts' | 'local_attachments'

async function write(table: Table, row: any) {
  const ledger = new LocalStore('mama')
  await ledger.transaction([table], 'readwrite', (transaction) => transaction.put(table, row))
  await ledger.close()
}

async function writeDraft() {
  await hasDraftsToSend('mama')
  const database = await openDatabase('CoinQuillEncrypted:u:mama', { upgrade() {} })
  const draft = { book_id: 'book', mutation_id: 'draft', pending: true }
  await inTransaction(
    database,
    ['packets'],
    'readwrite',
    (transaction) => void transaction.objectStore('packets').put(draft),
  )
  database.close()
}

async function makeLedger(userId: string) {
  const ledger = new LocalStore(userId)
  await ledger.open()
  await ledger.close()
}

const databases = async () => (await indexedDB.databases()).map(({ name }) => name)
const review = (state: string) => ({ id: 'review', book_id: 'book', state })

const tags = 'cq_pending_category_tags:u:mama:b:book'

test.each<[left: string, isGone: boolean, leave: () => unknown]>([
  ['nothing unsent', true, () => {}],
  ['a change', false, () => write('outbox', { sync_id: 'change', book_id: 'book' })],
  ['a refused change', false, () => write('conflicts', review('REVIEW_REQUIRED'))],
  ['a settled conflict', true, () => write('conflicts', review('RESOLVED'))],
  [
    'a picture',
    false,
    () => write('local_attachments', { book_id: 'book', digest: 'picture', status: 'PENDING' }),
  ],
  ['a quick tag', false, () => localStorage.setItem(tags, '[{}]')],
  ['quick tags that were sent', true, () => localStorage.setItem(tags, '[]')],
  ['an encrypted draft', false, writeDraft],
])('of a visitor who has left %s, everything is deleted: %s', async (_left, isGone, leave) => {
  await noteVisitor('mama')
  await makeLedger('mama')
  await leave()
  localStorage.setItem('cq_cached_books:u:mama', '[]')
  localStorage.setItem('cq_cached_books:u:papa', '[]')
  await clearVisitors()
  expect(listVisitors()).toEqual(isGone ? [] : ['mama'])
  expect(localStorage.getItem('cq_cached_books:u:mama')).toBe(isGone ? null : '[]')
  expect(localStorage.getItem('cq_cached_books:u:papa')).toBe('[]')
  await vi.waitFor(async () => expect((await databases()).length === 0).toBe(isGone))
})

test('nobody is a visitor where they have a ledger, or sign in on the ordinary page', async () => {
  await makeLedger('papa')
  await noteVisitor('papa')
  expect(listVisitors()).toEqual([])

  await noteVisitor('mama')
  page.webEntry = ''
  await noteVisitor('mama')
  expect(listVisitors()).toEqual([])
})
