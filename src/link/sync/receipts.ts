import { codeOf, Failure, sentenceOf } from '@/base/failure'
import { sha256 } from '@/base/sha256'
import { receiptAddress } from '@/ledger/receipt-address'
import { announce } from '@/platform/events'
import { getActiveBookId } from '@/storage/active-book'
import {
  acknowledgeAttachment,
  localAttachment,
  pendingAttachments,
  saveAttachments,
  takeUpAttachments,
} from '@/storage/store/attachments'
import { captureIdentity, type SessionIdentity } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import type { LocalAttachment } from '@/storage/store/schema'
import { LocalStore } from '@/storage/store/store'
import { getCachedBooks } from '../books/books'
import { assertSameBook } from '../books/same-book'
import { getApiBase } from '../requests/addresses'
import { getAuthToken } from '../login/credentials'
import { REFUSED } from '../requests/api-errors'
import { ask } from '../requests/ask'
import { apiFetch, endAfter, LONGEST_WAIT } from '../requests/request'
import { shareInFlight } from '../requests/share-in-flight'
import { listAgreedBooks } from './past'

// Receipt pictures are kept on the device first. A record names a picture by the digest of its bytes, so that saving
// the record never waits for the upload.

export interface PickedImage {
  blob: Blob
  filename: string
}

export interface ShownImage {
  url: string
  /** Gives the memory of the picture back when it is no longer shown. */
  revoke?: () => void
}

const LARGEST_IMAGE = 10 * 1024 * 1024
const PICTURE_OF_DEVICE = /^\/api\/v1\/attachments\/by-hash\/([0-9a-f]{64})\/content$/
const OLD_FOLDER = '/uploads/receipts/'
const OLD_ROUTE = '/api/assets/receipts/'

/** Keeps the pictures on the device and gives their addresses, in order. */
export async function saveReceiptAttachments(images: PickedImage[], identity: SessionIdentity) {
  assertAttachmentIdentity(identity)
  const { userId, bookId } = identity
  if (!bookId || userId === 'guest') throw new Failure('请先选择本地账本')
  const records: LocalAttachment[] = []
  for (const image of images) {
    if (!image.blob.size || image.blob.size > LARGEST_IMAGE) throw new Failure('单张凭证请保持在 10MB 以内')
    const digest = await sha256(await image.blob.arrayBuffer())
    records.push({ ...image, book_id: bookId, digest, status: 'PENDING', created_at: Date.now() })
  }
  await withAttachments(identity, (store, guard) => saveAttachments(store, records, guard))
  notifyAttachmentsChanged()
  return records.map(({ digest }) => receiptAddress(bookId, digest))
}

/** Sends the pictures that wait. One that fails stays for the next time and lets the others pass. */
export const uploadPendingReceipts = () =>
  shareInFlight('receipts', async () => {
    if (!mayUpload()) return
    await ensureRepositoryReady()
    await withAttachments(captureIdentity(), async (store, guard) => {
      const isBack = await takeUpAttachments(
        store,
        getCachedBooks().map(({ id }) => id),
      )
      if (isBack) notifyAttachmentsChanged()
      for (const picture of await pendingAttachments(store)) {
        guard()
        if (!mayUpload()) return
        const { status, refusal } = await upload(picture).catch(judgeRefusal)
        if (!status) continue
        await acknowledgeAttachment(store, picture.book_id, picture.digest, guard, status)
        notifyAttachmentsChanged()
        if (refusal) announce('sync:receipt_refused', { filename: picture.filename, refusal })
      }
    })
  })

/** The picture behind the address that a record holds: from the device when it is here, else from the server. */
export async function resolveReceiptImage(source: string, signal?: AbortSignal): Promise<ShownImage> {
  if (/^(blob:|data:image\/)/.test(source)) return { url: source }
  await ensureRepositoryReady()
  const identity = captureIdentity()
  const server = new URL(getApiBase() || '/', location.href)
  const address = new URL(source, server)
  address.searchParams.delete('token')
  const isOurs = address.origin === server.origin
  if (
    !isOurs ||
    !/^\/(api\/v1\/attachments|api\/assets\/receipts|uploads\/receipts)\//.test(address.pathname)
  ) {
    return { url: address.href }
  }
  const blob = (await storedImage(address, identity)) ?? (await fetchImage(address, signal))
  assertAttachmentIdentity(identity)
  const url = URL.createObjectURL(blob)
  return { url, revoke: () => URL.revokeObjectURL(url) }
}

export const assertAttachmentIdentity = (identity: SessionIdentity) =>
  assertSameBook(identity, '账号或账本已切换，已取消旧凭证操作')

export const notifyAttachmentsChanged = () => announce('sync:attachments_changed')

const mayUpload = () => navigator.onLine && getAuthToken() !== undefined

/** What the server says for good. Without a status the picture waits for the next time. */
interface Outcome {
  status?: 'READY' | 'REFUSED'
  refusal?: string
}

async function upload({ book_id, digest, blob, filename }: LocalAttachment): Promise<Outcome> {
  const form = new FormData()
  form.set('book_id', book_id)
  form.set('files', blob, filename)
  const way = { patience: LONGEST_WAIT }
  const { items, past } = await ask('POST /api/v1/attachments', { body: form }, '图片无法上传', way)
  const [agreed] = await listAgreedBooks([book_id], past)
  const isStored = items.some(
    (item) => item.book_id === book_id && item.sha256 === digest && item.status === 'READY',
  )
  return isStored && agreed ? { status: 'READY' } : {}
}

/** Everything else may be better next time, or the picture has gone with its book. */
const judgeRefusal = (error: unknown): Outcome =>
  codeOf(error) === REFUSED ? { status: 'REFUSED', refusal: sentenceOf(error) } : {}

async function storedImage(address: URL, identity: SessionIdentity): Promise<Blob | undefined> {
  const digest = PICTURE_OF_DEVICE.exec(address.pathname)?.[1]
  if (!digest) return undefined
  const bookId = address.searchParams.get('book_id') ?? ''
  if (bookId !== identity.bookId) throw new Failure('凭证不属于当前账本')
  const picture = await withAttachments(identity, (store) => localAttachment(store, bookId, digest))
  return picture?.blob
}

async function fetchImage(address: URL, signal?: AbortSignal): Promise<Blob> {
  const pathname = address.pathname.replace(OLD_FOLDER, OLD_ROUTE)
  const isOld = pathname.startsWith(OLD_ROUTE)
  if (isOld) address.searchParams.set('book_id', getActiveBookId())
  const reply = await apiFetch(pathname + address.search, {
    signal: endAfter(LONGEST_WAIT, signal),
    cache: 'no-store',
  })
  if (!reply.ok) throw new Failure('凭证暂不可用，账单仍保存在本机')
  const blob = await reply.blob()
  if (!blob.type.startsWith('image/')) throw new Failure('凭证响应不是图片')
  return blob
}

/** Pictures are no part of what a session holds in memory, so they pass beside its queue. */
async function withAttachments<T>(
  identity: SessionIdentity,
  use: (store: LocalStore, guard: () => void) => Promise<T>,
): Promise<T> {
  const store = new LocalStore(identity.userId)
  const guard = () => assertAttachmentIdentity(identity)
  try {
    return await use(store, guard)
  } finally {
    await store.close()
  }
}
