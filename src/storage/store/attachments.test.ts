import { expect, test } from 'vitest'
import {
  acknowledgeAttachment,
  allAttachments,
  localAttachment,
  pendingAttachments,
  saveAttachments,
} from './attachments'
import { BOOK, image, openLedger } from './test-ledger'

const ignore = () => {}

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
