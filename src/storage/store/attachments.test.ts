import { expect, test } from 'vitest'
import {
  acknowledgeAttachment,
  allAttachments,
  localAttachment,
  pendingAttachments,
  saveAttachments,
} from './attachments'
import type { LocalStore } from './store'
import { BOOK, image, openLedger } from './test-ledger'

const ignore = () => {}

const digests = async (store: LocalStore) => (await allAttachments(store)).map(({ digest }) => digest)

test('receipts stay after their upload, until others need their room', async () => {
  const store = openLedger()
  await saveAttachments(store, [image('a', 40), { ...image('b', 40), created_at: 0 }, image('c', 20)], ignore)
  await expect(saveAttachments(store, [image('d', 1)], ignore)).rejects.toThrow('已达 100MB 上限')
  for (const digest of ['a', 'b', 'missing']) await acknowledgeAttachment(store, BOOK, digest, ignore)
  expect(await localAttachment(store, BOOK, 'a')).toMatchObject({ status: 'READY' })

  await saveAttachments(store, [image('d', 40)], ignore)
  expect(await digests(store)).toEqual(['a', 'c', 'd'])
  expect(await pendingAttachments(store)).toMatchObject([{ digest: 'c' }, { digest: 'd' }])
  await expect(saveAttachments(store, [image('a', 40), image('e', 1)], ignore)).rejects.toThrow('100MB')
  expect(await digests(store)).toEqual(['a', 'c', 'd'])
})
