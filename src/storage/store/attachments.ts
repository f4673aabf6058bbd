import { Failure } from '@/base/failure'
import type { LocalAttachment } from './schema'
import type { LocalStore } from './store'
import type { StoreTransaction } from './store-transaction'

export const MOST_IMAGE_BYTES = 100 * 1024 * 1024

/** Keeps the images that are not here yet, all of them or none. One that was refused is given another try. */
export async function saveAttachments(store: LocalStore, records: LocalAttachment[], guard: () => void) {
  await store.trackedTransaction(['local_attachments'], 'readwrite', async (transaction) => {
    const stored = await makeRoomForImages(transaction, records)
    guard()
    const images = new Map(stored.map((image) => [attachmentKey(image), image]))
    const added = records.filter((image) => isNew(images.get(attachmentKey(image))))
    for (const image of added) transaction.put('local_attachments', image)
  })
}

/**
 * Before images are written: the oldest that the server holds go, as far as these need their room. Gives what was here.
 */
export async function makeRoomForImages(
  transaction: StoreTransaction,
  images: LocalAttachment[],
  refusal = '本机凭证已达 100MB 上限，请先导出本地备份；可不附图继续记账',
): Promise<LocalAttachment[]> {
  const stored = await transaction.all('local_attachments')
  const wanted = new Map(images.map((image) => [attachmentKey(image), image]))
  const others = stored.filter((image) => !wanted.has(attachmentKey(image)))
  let excess = [...others, ...wanted.values()].reduce(
    (bytes, { blob }) => bytes + blob.size,
    -MOST_IMAGE_BYTES,
  )
  const held = others.filter(({ status }) => status === 'READY')
  for (const { book_id, digest, blob } of held.sort((a, b) => a.created_at - b.created_at)) {
    if (excess <= 0) break
    excess -= blob.size
    transaction.delete('local_attachments', [book_id, digest])
  }
  if (excess > 0) throw new Failure(refusal)
  return stored
}

export const localAttachment = (store: LocalStore, bookId: string, digest: string) =>
  store.trackedTransaction(['local_attachments'], 'readonly', (transaction) =>
    transaction.get('local_attachments', [bookId, digest]),
  )

/** The images that the server lacks, of all books. */
export const pendingAttachments = (store: LocalStore) =>
  store.trackedTransaction(['local_attachments'], 'readonly', (transaction) =>
    transaction.allBy('local_attachments', 'status', 'PENDING'),
  )

/** Whoever is in these books again sends the images that were left there. Tells whether there were any. */
export const takeUpAttachments = (store: LocalStore, bookIds: string[]): Promise<boolean> =>
  store.trackedTransaction(['local_attachments'], 'readwrite', async (transaction) => {
    const left = await transaction.allBy('local_attachments', 'status', 'LEFT')
    const images = left.filter(({ book_id }) => bookIds.includes(book_id))
    for (const image of images) transaction.put('local_attachments', { ...image, status: 'PENDING' })
    return images.length > 0
  })

export const allAttachments = (store: LocalStore) =>
  store.trackedTransaction(['local_attachments'], 'readonly', (transaction) =>
    transaction.all('local_attachments'),
  )

/** Notes that the server holds the image, or never will. */
export async function acknowledgeAttachment(
  store: LocalStore,
  bookId: string,
  digest: string,
  guard: () => void,
  status: 'READY' | 'REFUSED' = 'READY',
) {
  await store.trackedTransaction(['local_attachments'], 'readwrite', async (transaction) => {
    const image = await transaction.get('local_attachments', [bookId, digest])
    guard()
    if (image) transaction.put('local_attachments', { ...image, status })
  })
}

const isNew = (stored?: LocalAttachment) => !stored || stored.status === 'REFUSED'

const attachmentKey = ({ book_id, digest }: LocalAttachment) => `${book_id}:${digest}`
