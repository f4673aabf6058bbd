import { expect, test } from 'vitest'
import {
  acknowledgeAttachment,
  allAttachments,
  localAttachment,
  pendingAttachments,
  saveAttachments,
  type LocalAttachment,
} from './attachments'
import { setDispatch } from '../changes/dispatch'
import { mutate } from '../changes/mutate'
import { rejectEvents } from '../changes/rejections'
import { storageCounts, syncHealth } from './sync-health'
import { BOOK, change, contents, openLedger, record } from './test-ledger'

const MIB = 1024 * 1024
const ignore = () => {}

const image = (digest: string, mebibytes = 0): LocalAttachment => ({
  book_id: BOOK,
  digest,
  blob: { size: mebibytes * MIB } as Blob,
  filename: '小票.jpg',
  status: 'PENDING',
  created_at: 1,
})

test('receipts stay after their upload and count towards the limit', async () => {
  const store = openLedger()
  await saveAttachments(store, [image('a', 99)], ignore)
  await acknowledgeAttachment(store, BOOK, 'a', ignore)
  await acknowledgeAttachment(store, BOOK, 'missing', ignore)
  await expect(saveAttachments(store, [image('b'), image('c', 2)], ignore)).rejects.toThrow('已达 100MB 上限')
  expect(await allAttachments(store)).toHaveLength(1)

  await saveAttachments(store, [image('a', 99), image('b', 1)], ignore)
  expect(await localAttachment(store, BOOK, 'a')).toMatchObject({ status: 'READY' })
  expect(await pendingAttachments(store)).toMatchObject([{ digest: 'b' }])
})

test('the counts tell what the server lacks and what waits for a decision', async () => {
  const store = openLedger()
  expect(await syncHealth(store)).toEqual({
    reviewCount: 0,
    unknownCount: 0,
    totalCount: 0,
    attachmentCount: 0,
  })

  const events = ['a', 'b', 'c'].map((id) => change('CREATE', record({ id })))
  for (const event of events) await mutate(store, event)
  await saveAttachments(store, [image('a')], ignore)
  await setDispatch(store, [events[0]!.sync_id], 'x')
  await rejectEvents(store, [{ sync_id: events[1]!.sync_id, code: 'NO', message: '' }])
  const health = { reviewCount: 1, unknownCount: 1, totalCount: 4, attachmentCount: 1 }
  expect(await syncHealth(store)).toEqual(health)
  expect(await syncHealth(store, (await contents(store)).outbox)).toEqual(health)
  expect(await storageCounts(store, 'other')).toEqual({ transactions: 2, book_transactions: 0, outbox: 3 })
})
