import { Failure } from '@/base/failure'
import { MOST_POINTS, pictureType } from '@/base/picture-type'
import { sha256 } from '@/base/sha256'
import { receiptAddress } from '@/ledger/receipt-address'
import type { TransactionRow } from '@/ledger/types'
import { withPicture } from '@/platform/load-picture'
import { MOST_IMAGE_BYTES } from '../store/attachments'
import type { LocalAttachment } from '../store/schema'

type Voucher = Pick<TransactionRow, 'book_id' | 'images'>

const MOST_VOUCHERS = 10
const LARGEST_FILE = 10 * 1024 * 1024
const DIGEST = /\/by-hash\/([0-9a-f]{64})\//

/** The digests of the pictures that a record names, in their order. Only pictures of its own book will do. */
export function parseVoucherDigests({ book_id, images }: Voucher): string[] {
  if (!images) return []
  if (typeof images !== 'string') throw new Failure('凭证引用必须保留原请求的 JSON 字符串格式')
  const addresses = readList(images)
  if (!Array.isArray(addresses) || addresses.length > MOST_VOUCHERS) {
    throw new Failure('单笔凭证引用无效或超过 10 张')
  }
  return addresses.map((address) => {
    const digest = DIGEST.exec(address)?.[1]
    if (!digest || address !== receiptAddress(book_id, digest)) {
      throw new Failure('凭证不是原账本的本地完整附件，请保留材料核对')
    }
    return digest
  })
}

/**
 * Accepts the files when they are just the pictures that the records name, whole and readable. One that the server's own
 * records in `stored` name may be missing: other devices have it.
 */
export async function verifyAttachmentFiles(
  items: { payload: Voucher }[],
  files: LocalAttachment[],
  bookId: string,
  stored: Voucher[] = [],
) {
  const named = new Set(items.flatMap(({ payload }) => parseVoucherDigests(payload)))
  const brought = new Set(files.map(({ digest }) => digest))
  const known = new Set(stored.flatMap(parseVoucherDigests))
  const wanted = [...named].filter((digest) => brought.has(digest) || !known.has(digest))
  if (brought.size !== files.length || brought.size !== wanted.length) throw new Failure('凭证文件缺失或重复')
  if (files.reduce((bytes, { blob }) => bytes + blob.size, 0) > MOST_IMAGE_BYTES) {
    throw new Failure('接续凭证超过本机 100MB 上限')
  }
  // One by one, since each of them fills the memory of an old phone.
  for (const file of files) {
    if (!named.has(file.digest) || !isWellDescribed(file, bookId)) {
      throw new Failure('凭证文件类型、大小或归属无效')
    }
    await verifyContent(file)
  }
}

async function verifyContent({ blob, digest }: LocalAttachment) {
  const content = new Uint8Array(await blob.arrayBuffer())
  if ((await sha256(content)) !== digest) throw new Failure('凭证内容与原引用摘要不一致')
  if (pictureType(content) !== blob.type) throw new Failure('凭证文件头与图片类型不一致')
  const points = await withPicture(
    blob,
    ({ naturalWidth, naturalHeight }) => naturalWidth * naturalHeight,
  ).catch(() => 0)
  if (!points || points > MOST_POINTS) throw new Failure('凭证图片无法读取或超过 2500 万像素')
}

const isWellDescribed = ({ book_id, blob, filename, status, created_at }: LocalAttachment, bookId: string) =>
  book_id === bookId &&
  blob.size > 0 &&
  blob.size <= LARGEST_FILE &&
  Boolean(filename) &&
  status === 'PENDING' &&
  Number.isSafeInteger(created_at) &&
  created_at >= 0

function readList(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new Failure('凭证引用格式无效')
  }
}
