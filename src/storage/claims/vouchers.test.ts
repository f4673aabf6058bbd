/*
 * Checks the two steps that voucher pictures go through: the text in a record is parsed into
 * digests, then the files brought along are held against those digests. The files have real bytes
 * and real hashes, while the decoding of pictures is replaced by a stub whose dimensions come from
 * the shared `size`. Each bad file is built to pass the checks that run before the one it is meant
 * to fail.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { sha256 } from '@/base/sha256'
import { receiptAddress } from '@/ledger/receipt-address'
import type { LocalAttachment } from '../store/schema'
import { parseVoucherDigests, verifyAttachmentFiles } from './vouchers'

const BOOK = 'our book'
const DIGEST = 'ab'.repeat(32)
const address = receiptAddress(BOOK, DIGEST)
const parse = (images: unknown) => parseVoucherDigests({ book_id: BOOK, images: images as string })

test('a record names pictures of its own book, in one form', () => {
  expect(address).toContain('?book_id=our%20book')
  expect(parse(JSON.stringify([address, address]))).toEqual([DIGEST, DIGEST])
  for (const nothing of [undefined, null, '', '[]']) expect(parse(nothing)).toEqual([])
})

// Addresses are compared as text, so + in place of %20 is refused although both can mean a space
// in a query. The number 5 is read as text by the pattern and yields no digest.
test.each([
  [[address], '凭证引用必须保留原请求的 JSON 字符串格式'],
  [address, '凭证引用格式无效'],
  ['{}', '单笔凭证引用无效或超过 10 张'],
  [JSON.stringify(Array(11).fill(address)), '单笔凭证引用无效或超过 10 张'],
  ...[
    receiptAddress('another', DIGEST),
    address.replace('%20', '+'),
    `${address}&x=1`,
    address.toUpperCase(),
    5,
  ].map((image): [string, string] => [
    JSON.stringify([image]),
    '凭证不是原账本的本地完整附件，请保留材料核对',
  ]),
])('pictures named as %j are refused', (images, refusal) => {
  expect(() => parse(images)).toThrow(refusal)
})

const PNG = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]
const JPEG = [0xff, 0xd8, 0xff, 0xe0]
let size: [width: number, height: number]

beforeEach(() => {
  size = [5000, 5000]
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:picture')
  // The load is reported in a microtask, so a handler set just after `src` still hears it.
  // Dimensions are read from `size` when the image is constructed, so a test can change them
  // between calls.
  vi.stubGlobal(
    'Image',
    class {
      onload?: () => void
      naturalWidth = size[0]
      naturalHeight = size[1]
      set src(_: string) {
        queueMicrotask(() => this.onload?.())
      }
    },
  )
})

async function file(bytes = PNG, fields: Partial<LocalAttachment> = {}): Promise<LocalAttachment> {
  const content = new Uint8Array(bytes)
  const blob = new Blob([content], { type: 'image/png' })
  const digest = await sha256(content)
  return { book_id: BOOK, digest, blob, filename: '小票.png', status: 'PENDING', created_at: 0, ...fields }
}

const verify = (files: LocalAttachment[], named = files) => {
  const images = JSON.stringify(named.map(({ digest }) => receiptAddress(BOOK, digest)))
  return verifyAttachmentFiles([{ payload: { book_id: BOOK, images } }], files, BOOK)
}

test('the files are just the pictures that are named, whole and readable', async () => {
  const [receipt, other] = [await file(), await file([...PNG, 1])]
  await verify([receipt, other])
  await verify([receipt], [receipt, receipt])
  // One picture is wanted; these bring 0 distinct digests, 1 digest in 2 files, and 2 digests.
  for (const files of [[], [receipt, receipt], [receipt, other]]) {
    await expect(verify(files, [receipt])).rejects.toThrow('凭证文件缺失或重复')
  }
  // One file for one name passes the count, so the digest itself has to be looked up.
  await expect(verify([receipt], [other])).rejects.toThrow('凭证文件类型、大小或归属无效')
  const wrong: Partial<LocalAttachment>[] = [{ book_id: 'another' }, { filename: '' }, { status: 'READY' }]
  for (const fields of [...wrong, { created_at: -1 }, { blob: new Blob([], { type: 'image/png' }) }]) {
    await expect(verify([{ ...receipt, ...fields }])).rejects.toThrow('凭证文件类型、大小或归属无效')
  }
  // The address is built from the same false digest, so the file counts as named until its bytes
  // are hashed.
  await expect(verify([{ ...receipt, digest: DIGEST }])).rejects.toThrow('凭证内容与原引用摘要不一致')
  await expect(verify([await file(JPEG)])).rejects.toThrow('凭证文件头与图片类型不一致')
  for (const unreadable of [
    [0, 0],
    [5001, 5000],
  ] as (typeof size)[]) {
    // 5000 by 5000, which is 25,000,000 points, passed above; 5001 by 5000 is 25,005,000. Zero
    // points are treated like a picture that failed to load.
    size = unreadable
    await expect(verify([receipt])).rejects.toThrow('凭证图片无法读取或超过 2500 万像素')
  }
})
