/*
 * Tests how receipt pictures and the receipts of planned records return from a lost phone's
 * package, against a running server. A test books records on the server, keeps a package on the
 * emptied device, prepares a report and then applies it. The report has to hold still between
 * those two calls, so several cases change the clock, the ledger or the server in between. The
 * household, its owner and the book serve the whole run: records pile up on the server while the
 * device starts anew before each test.
 */
import { Blob as StoredBlob } from 'node:buffer'
import { beforeEach, expect, test, vi } from 'vitest'
import { scheduledSource, sourceTransactionId } from '@/ledger/record-sources'
import { receiptAddress } from '@/ledger/receipt-address'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import { emptyDevice, signInHere } from '@/link/test-household'
import { withSessionStore } from '@/storage/session'
import { pendingAttachments } from '@/storage/store/attachments'
import { cursorKey, entryDraftKey, sourceKey } from '@/storage/store/meta-keys'
import type { MetaRecord } from '@/storage/store/schema'
import { recoverySnapshot, type StoredRecords } from '@/storage/store/stored-records'
import { change, openLedger } from '@/storage/store/test-ledger'
import { openDevice } from '../../../server/testing/device'
import { startHouseholdHere } from '../../../server/testing/household-here'
import { picture } from '../package/test-package'
import { packPhone, takePictures } from '../test-lost-phone'
import { applyHistoricalAttachments, prepareHistoricalAttachments } from './historical-attachments'
import { applyHistoricalSources, prepareHistoricalSources } from './historical-sources'

// A phone was lost, and the server is real.

const household = await startHouseholdHere()
const owner = await household.register()
const server = await openDevice(owner)
const { bookId } = server

beforeEach(async () => {
  takePictures()
  emptyDevice()
  await signInHere({ userId: owner.user.id, token: owner.token, bookId })
})

/**
 * Each text gives other bytes, so pictures made from different texts can be told apart by digest.
 * The content starts with the signature of a GIF and the blob's type agrees with it.
 */
const gif = (text: string) => {
  const content = `GIF89a ${text}`
  return picture(bookId, content, { blob: new StoredBlob([content], { type: 'image/gif' }) as Blob })
}

/** Keeps the package of a phone that held this. Gives its digest. */
async function keepPackage(held: Partial<StoredRecords>, userId = owner.user.id): Promise<string> {
  // A list given in held replaces the whole list of the present ledger; the two are not merged.
  // Lists that are left out come from this device as it is now.
  const stored = { ...(await recoverySnapshot(openLedger())), ...held }
  const { id, keep } = await packPhone(userId, stored)
  await keep()
  return id
}

const book = async (...records: TransactionPayload[]) => {
  // One push carries all the records. An empty list of codes means that none was turned down, so a
  // test can't go on with half its records.
  const { codes } = await server.push(...records.map((row) => server.event('transaction', 'CREATE', row)))
  expect(codes).toEqual([])
}
const keepInMeta = (record: MetaRecord) =>
  withSessionStore((store) => store.trackedTransaction(['meta'], 'readwrite', ({ meta }) => meta.put(record)))
const synced = (row: TransactionPayload): TransactionRow => ({ ...row, sync_status: 'synced' })
/**
 * A record's images field is JSON text, a list of addresses made from the book and the digest, so
 * the same picture can be shown by several records.
 */
const showing = (...pictures: { digest: string }[]) =>
  JSON.stringify(pictures.map(({ digest }) => receiptAddress(bookId, digest)))

test('the pictures come back that records still show, whatever else the package leaves open', async () => {
  const [noodles, ticket, torn, old, walk] = await Promise.all(['面', '票', '破', '旧', '散步'].map(gif))
  const dinner = server.record({ images: showing(noodles!) })
  const trip = server.record({ images: showing(torn!, ticket!, noodles!) })
  const gone = server.record({ images: showing(old!) })
  await book(dinner, trip, gone)
  // The server now shows only the ticket and the noodles. The torn picture has left its record,
  // and the old one belongs to a deleted record, though the package still has both rows as they
  // were before.
  const { codes } = await server.push(
    server.event('transaction', 'UPDATE', { ...trip, images: showing(ticket!, noodles!) }),
    server.event('transaction', 'DELETE', gone),
  )
  expect(codes).toEqual([])

  // This record is never pushed: it exists only in the package, as a row and as a waiting CREATE,
  // so its picture has no record on the server to return to.
  const unsent = server.record({ images: showing(walk!) })
  const ofBook = { book_id: bookId }
  const id = await keepPackage({
    transactions: [...[dinner, trip, gone].map(synced), unsent],
    outbox: [
      change('CREATE', { ...unsent, ...ofBook }, 'transaction', ofBook),
      change('CREATE', { id: 'pets', ...ofBook, data: { name: '猫' } }, 'category', ofBook),
    ],
    meta: [{ key: entryDraftKey(bookId, 'category', 'pets'), value: {} }],
    local_attachments: [noodles!, { ...ticket!, status: 'REFUSED' }, torn!, old!, walk!],
  })
  const report = await prepareHistoricalAttachments(id)
  // The two files are the noodles and the ticket, and the two rows are dinner and trip. The
  // noodles are shown by both but count once. The draft and the unsent category in the package
  // block nothing.
  expect(report).toMatchObject({ files: 2, rows: 2, skipped: 1, held: 1, blockers: [], canRestore: true })
  const digests = [noodles!.digest, ticket!.digest]
  const restored = await applyHistoricalAttachments(report)
  // Sorting works in place, so digests stays sorted from here on, and the comparison with the
  // waiting pictures below relies on that order.
  expect([restored.replayed, restored.digests.sort()]).toEqual([false, digests.sort()])
  const waiting = await withSessionStore(pendingAttachments)
  expect(waiting.map(({ digest }) => digest)).toEqual(digests)
  // A report can be applied once; a second try needs a new one.
  await expect(applyHistoricalAttachments(report)).rejects.toThrow('历史凭证核验已失效，请重新核验')
})

test('a picture comes back for a record that another device has brought back to the server', async () => {
  const noodles = await gif('拌面')
  const dinner = server.record({ images: showing(noodles) })
  await book(dinner)
  const id = await keepPackage({
    transactions: [dinner],
    // The server took this in a past that it has lost.
    outbox: [change('CREATE', dinner, 'transaction', { book_id: bookId })],
    local_attachments: [noodles],
  })
  // The CREATE still waits in the package, but the server has the record, so nothing is held.
  // Compare the unsent walk above, which the server doesn't know.
  expect(await prepareHistoricalAttachments(id)).toMatchObject({ files: 1, held: 0, canRestore: true })
})

test('pictures wait until this device is at rest, and only what was read is done', async () => {
  const noodles = await gif('汤面')
  const dinner = server.record({ images: showing(noodles) })
  await book(dinner)
  const lost = { transactions: [synced(dinner)], local_attachments: [noodles] }
  const id = await keepPackage(lost)
  await expect(prepareHistoricalAttachments(await keepPackage(lost, 'mei'))).rejects.toThrow(
    '恢复材料属于其他账号，未查询或恢复凭证',
  )

  // Changing a number in the report is enough to have it refused, so what is applied is what was
  // worked out, not what the caller hands back.
  const altered = await prepareHistoricalAttachments(id)
  altered.files = 5
  await expect(applyHistoricalAttachments(altered)).rejects.toThrow('历史凭证核验已失效')

  const late = await prepareHistoricalAttachments(id)
  // The inner call still reads the real clock, as the spy has no other value yet. From then on
  // time stands 121 seconds later, and the report is too old.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 121_000)
  await expect(applyHistoricalAttachments(late)).rejects.toThrow('历史凭证核验已失效')
  // Without this the clock would stand still for the reports that follow.
  vi.mocked(Date.now).mockRestore()

  const overtaken = await prepareHistoricalAttachments(id)
  // The cursor has nothing to do with pictures, yet any such write to this ledger after the
  // preview makes the report void.
  await keepInMeta({ key: cursorKey('another'), value: 1 })
  await expect(applyHistoricalAttachments(overtaken)).rejects.toThrow('本机账本在预览后已改变')

  const outdated = await prepareHistoricalAttachments(id)
  // Only the server changes here and the local ledger stays as it was, so the refusal has to come
  // from asking the server again.
  await server.push(server.event('transaction', 'UPDATE', { ...dinner, images: '[]' }))
  await expect(applyHistoricalAttachments(outdated)).rejects.toThrow('当前账目引用、权限或原操作状态已变化')
  expect(await prepareHistoricalAttachments(id)).toMatchObject({ files: 0, skipped: 1, canRestore: false })

  // The same kind of draft was harmless inside a package; in the ledger of this device it blocks.
  await keepInMeta({ key: entryDraftKey(bookId, 'category', 'pets'), value: {} })
  expect(await prepareHistoricalAttachments(id)).toMatchObject({
    blockers: ['当前账本仍有待处理操作或冲突，请先核对后恢复历史凭证'],
  })
  // None of the refused attempts has left a picture behind.
  expect(await withSessionStore(pendingAttachments)).toEqual([])
})

const receipt = (value: TransactionRow) => ({ key: sourceKey(value), value })

test('a planned record that the server has made is known again, whoever made it first', async () => {
  // The id follows from the book and the source, so two devices that plan the same period arrive
  // at the same record.
  const planned = async (period: string): Promise<TransactionPayload> => {
    const source = await scheduledSource('rent', period)
    const id = await sourceTransactionId(bookId, source)
    return server.record({ id, source_type: source.type, source_ref: source.ref })
  }
  const [may, june, july] = await Promise.all(['2026-05', '2026-06', '2026-07'].map(planned))
  await book(may!, june!)
  await server.push(server.event('transaction', 'DELETE', june!))
  // Another device had booked June, and somebody had corrected it, before this one came to it.
  const receipts = [may!, { ...june!, version: 3, notes: '涨价了' }, july!].map(receipt)
  // July was never pushed. Its receipt is in the package, but so is the CREATE that was still
  // waiting.
  const lost = change('CREATE', july!, 'transaction', { book_id: bookId })
  const id = await keepPackage({ meta: receipts, outbox: [lost] })

  const known = receipt({ ...may!, notes: '这台设备也记过' })
  await keepInMeta(known)
  const report = await prepareHistoricalSources(id)
  // May and June count, June although it was deleted since and its receipt differs from what was
  // booked. July is held.
  expect(report).toMatchObject({ count: 2, held: 1, blockers: [], canRestore: true })
  expect(await applyHistoricalSources(report)).toEqual({ count: 2, replayed: false })
  const stored = await withSessionStore((store) =>
    store.trackedTransaction(['meta'], 'readonly', ({ meta }) =>
      Promise.all(receipts.map(({ key }) => meta.record(key))),
    ),
  )
  // May keeps the receipt this device already had, June comes from the package, and July is not
  // written.
  expect(stored).toEqual([known, receipts[1], undefined])
  const again = await prepareHistoricalSources(id)
  expect(await applyHistoricalSources(again)).toEqual({ count: 2, replayed: true })

  // The key and source_ref are those of May but the id is June's, so the receipt contradicts
  // itself and is held.
  const foreign = { key: sourceKey(may!), value: { ...june!, source_ref: may!.source_ref } }
  expect(await prepareHistoricalSources(await keepPackage({ meta: [foreign] }))).toMatchObject({
    count: 0,
    held: 1,
  })
})
