import { Failure } from '@/base/failure'
import type { LocalAttachment } from './schema'
import type { LocalStore } from './store'

const MOST_BYTES = 100 * 1024 * 1024

/**
 * Keeps the images that are not here yet, all of them or none. One that was refused is given another try. The oldest that
 * the server holds make room.
 */
export async function saveAttachments(store: LocalStore, records: LocalAttachment[], guard: () => void) {
  await store.trackedTransaction(['local_attachments'], 'readwrite', async (transaction) => {
    const stored = await transaction.all('local_attachments')
    guard()
    const images = new Map(stored.map((image) => [attachmentKey(image), image]))
    const added = records.filter((image) => isNew(images.get(attachmentKey(image))))
    for (const image of added) images.set(attachmentKey(image), image)
    const wanted = new Set(records.map(attachmentKey))
    for (const { book_id, digest } of spareImages([...images.values()], wanted)) {
      transaction.delete('local_attachments', [book_id, digest])
    }
    for (const image of added) transaction.put('local_attachments', image)
  })
}

/** What has to go for the others to fit. */
function spareImages(images: LocalAttachment[], wanted: Set<string>): LocalAttachment[] {
  const held = images.filter((image) => image.status === 'READY' && !wanted.has(attachmentKey(image)))
  const spare: LocalAttachment[] = []
  let excess = images.reduce((bytes, { blob }) => bytes + blob.size, 0) - MOST_BYTES
  for (const image of held.sort((a, b) => a.created_at - b.created_at)) {
    if (excess <= 0) break
    excess -= image.blob.size
    spare.push(image)
  }
  if (excess > 0) throw new Failure('本机凭证已达 100MB 上限，请先导出本地备份；可不附图继续记账')
  return spare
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
