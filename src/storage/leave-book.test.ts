import { beforeEach, expect, test, vi } from 'vitest'
import { BACKUP_STORES } from './store/schema'
import { saveAttachments } from './store/attachments'
import { recoverySnapshot } from './store/stored-records'
import { fed, image } from './store/test-ledger'
import { idsOf, lunch, openTab, signIn, type Tab } from './test-tab'

beforeEach(() => {
  signIn()
})

const ofHome = (records: object[]) =>
  records.filter((found) => 'book_id' in found && found.book_id === 'home')
const everything = (tab: Tab) => tab.withSessionStore(recoverySnapshot)

/** A book with a bit of everything: records, lists, a refused change, one that met another's, a picture. */
async function fillBook(tab: Tab, bookId: string) {
  tab.setActiveBook(bookId)
  const inBook = (id: string, fields = {}) => lunch(id, { book_id: bookId, ...fields })
  await tab.cacheEntryMetadata('category', [], 0, 1)
  await tab.applyDeltaPage([fed(1, inBook(`${bookId}-old`)), fed(2, inBook(`${bookId}-met`))], 2, bookId)
  const refused = await tab.enqueueMutation('CREATE', inBook(`${bookId}-refused`))
  await tab.recordRejections([{ sync_id: refused.sync_id, code: 'INVALID', message: '不收' }])
  await tab.enqueueMutation('UPDATE', inBook(`${bookId}-met`, { notes: '改过' }))
  await tab.applyDeltaPage([fed(3, inBook(`${bookId}-met`, { version: 2 }))], 3, bookId)
  await tab.withSessionStore((store) =>
    saveAttachments(store, [{ ...image(`${bookId}-receipt`), book_id: bookId }], () => {}),
  )
}

test('a book goes with everything, and what was never confirmed lies in the archive, once', async () => {
  const [here, there] = [await openTab(), await openTab()]
  await fillBook(here, 'trip')
  await fillBook(here, 'home')
  const before = await everything(here)
  const unsent = { changes: 2, pictures: 1 }
  expect(await here.countUnsent('trip')).toEqual(unsent)

  expect(await here.leaveBook('trip')).toEqual(unsent)
  expect(await here.leaveBook('trip')).toEqual({ changes: 0, pictures: 0 })

  const left = await everything(here)
  const { recovery_archive: archive, local_attachments: pictures, ...ledger } = left
  expect(JSON.stringify(ledger)).not.toContain('trip')
  expect(archive).toMatchObject([
    {
      book_id: 'trip',
      events: [{ payload: { id: 'trip-refused' } }, { payload: { id: 'trip-met', notes: '改过' } }],
    },
  ])
  expect(pictures.map(({ book_id, status }) => [book_id, status])).toEqual([
    ['home', 'PENDING'],
    ['trip', 'LEFT'],
  ])
  for (const name of BACKUP_STORES.filter((store) => !['recovery_archive', 'meta'].includes(store))) {
    expect(ofHome(left[name])).toEqual(ofHome(before[name]))
  }

  for (const tab of [here, there]) {
    await vi.waitFor(() => expect(idsOf(tab.listAllRows())).toEqual(['home-old', 'home-met']))
    expect(tab.getSyncCursor('trip')).toBe(0)
    expect(await tab.getSyncHealth()).toMatchObject({ reviewCount: 2, totalCount: 3 })
  }
})

test('whoever is invited again begins anew', async () => {
  const tab = await openTab()
  await fillBook(tab, 'trip')
  await tab.leaveBook('trip')
  const rows = [{ ...lunch('trip-met'), book_id: 'trip', version: 5, sync_status: undefined }]
  const page = { book_id: 'trip', snapshot_id: 's', anchor_seq: 9, observed_seq: 9, rows, has_more: false }
  await tab.runBootstrap('trip', async () => page as never)
  expect(tab.listBookRows('trip')).toMatchObject([{ id: 'trip-met', version: 5, sync_status: 'synced' }])
  expect(tab.countSendableEvents()).toBe(0)
})
