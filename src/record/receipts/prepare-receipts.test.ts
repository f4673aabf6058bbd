/*
 * Checks how receipts are examined, shrunk and handed to the store, without real image decoding. A
 * fake Image takes its size and loading time from a table, the canvas methods record what is drawn
 * and give a blob of a set size, and the object URLs still open are counted as pictures in memory.
 * Each picture made by the helper is entered in the table, so a test only states the file and what
 * should become of it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveReceiptAttachments } from '@/link/sync/receipts'
import { compressReceiptImage, makeReadable, prepareReceiptAttachments } from './prepare-receipts'

// Gives the file names back as addresses, so that the order of the results can be compared.
vi.mock('@/link/sync/receipts', () => ({
  saveReceiptAttachments: vi.fn(async (images: { filename: string }[]) => images.map((one) => one.filename)),
}))
vi.mock('@/storage/session', () => ({ ensureRepositoryReady: vi.fn() }))
// Gives undefined, which spreads to nothing: the identity then consists of the book alone.
vi.mock('@/storage/identity', () => ({ captureIdentity: vi.fn() }))

const KIB = 1024

/** Width, height and loading time by file; `0` wide can't be read. */
let sizes: Map<Blob, [width: number, height: number, ms?: number]>
/**
 * Object URLs not yet revoked. An empty map at the end means that nothing was left open.
 */
let urls: Map<string, Blob>
let mostOpen: number
/** What the pen did, in order. */
let drawn: string[]
/**
 * The size of every JPEG the canvas gives, whatever was drawn; against it the tests see whether
 * drawing saved anything.
 */
let encodedSize: number

beforeEach(() => {
  vi.mocked(saveReceiptAttachments).mockClear()
  sizes = new Map()
  urls = new Map()
  drawn = []
  mostOpen = 0
  encodedSize = 10 * KIB
  vi.spyOn(URL, 'createObjectURL').mockImplementation((file) => {
    const url = `blob:${urls.size}-${Math.random()}`
    urls.set(url, file as Blob)
    mostOpen = Math.max(mostOpen, urls.size)
    return url
  })
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation((url) => void urls.delete(url))
  vi.stubGlobal('Image', FakeImage)
  const pen = {
    // A setter, so that the colour is recorded in order with the fill: set after it, the paper
    // would not be white.
    set fillStyle(colour: string) {
      drawn.push(colour)
    },
    fillRect: () => drawn.push('paper'),
    drawImage: (_: unknown, __: number, ___: number, width: number, height: number) =>
      drawn.push(`${width}×${height}`),
  }
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(pen as never)
  vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementation((done, type) =>
    done(new Blob([new Uint8Array(encodedSize)], { type })),
  )
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

class FakeImage {
  onload?: () => void
  onerror?: () => void
  naturalWidth = 0
  naturalHeight = 0
  set src(url: string) {
    const [width, height, ms = 0] = sizes.get(urls.get(url)!)!
    Object.assign(this, { naturalWidth: width, naturalHeight: height })
    // Answers later, as a browser does, so handlers may also be attached after src. A width of 0
    // leads to onerror.
    setTimeout(() => (width ? this.onload : this.onerror)?.(), ms)
  }
}

const STARTS: Record<string, number[]> = {
  jpeg: [0xff, 0xd8, 0xff],
  png: [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a],
}

/**
 * The name decides the declared type, the content the first bytes. A content without an entry in
 * the table leaves zeros, so the file only claims to be its type.
 */
function picture(name: string, size: number, width = 1000, height = 800, ms?: number, content?: string) {
  const kind = name.split('.')[1]!
  const bytes = new Uint8Array(size)
  // Cut to the size, since set throws when a file of one byte is given more.
  bytes.set((STARTS[content ?? kind] ?? []).slice(0, size))
  const file = new File([bytes], name, { type: `image/${kind}` })
  sizes.set(file, [width, height, ms])
  return file
}

test.each([
  [4000, 3000, '1280×960'],
  [3000, 4000, '960×1280'],
  [1000, 800, '1000×800'],
])('%i × %i pixels are drawn on white paper as %s', async (width, height, size) => {
  const result = await compressReceiptImage(picture('a.png', 400 * KIB, width, height))
  expect([result.type, result.size]).toEqual(['image/jpeg', encodedSize])
  expect(drawn).toEqual(['#fff', 'paper', size])
  expect(urls.size).toBe(0)
})

test('a picture stays as it is when it is small, when drawing saves nothing, or when it can not be drawn', async () => {
  const small = picture('a.jpeg', 120 * KIB)
  expect(await compressReceiptImage(small)).toBe(small)
  expect(drawn).toEqual([])
  // A PNG is drawn even when small, but 10 KiB come out of 5, so the original is kept.
  const dense = picture('b.png', 5 * KIB)
  expect(await compressReceiptImage(dense)).toBe(dense)
  const broken = picture('c.png', 400 * KIB, 0)
  expect(await compressReceiptImage(broken)).toBe(broken)
})

test('what the server would not take is drawn anew, also when it only calls itself a small JPEG', async () => {
  // The result is again larger than the file, yet it is taken because the first bytes name no
  // known type.
  const result = await compressReceiptImage(picture('a.jpeg', 5 * KIB, 1000, 800, 0, 'heic'))
  expect([result.type, result.size]).toEqual(['image/jpeg', encodedSize])
})

test('only what has more points than the server reads is drawn smaller', async () => {
  // 25 million points pass and 48 million do not. The longer side becomes 8000 × √(16 / 48) ≈
  // 4619, and the shorter 3464.
  const [usual, large] = [picture('a.jpeg', 5 * KIB, 5000, 5000), picture('b.jpeg', 9 * KIB, 8000, 6000)]
  const broken = picture('c.jpeg', 5 * KIB, 0)
  const readable = await makeReadable([usual, large, broken])
  expect(readable.map(({ name, size }) => [name, size])).toEqual([
    ['a.jpeg', 5 * KIB],
    ['b.jpeg', encodedSize],
    ['c.jpeg', 5 * KIB],
  ])
  expect(drawn).toEqual(['#fff', 'paper', '4619×3464'])
})

test('pictures keep their order, and no more than three are in memory', async () => {
  const files = Array.from({ length: 10 }, (_, index) =>
    picture(`${index}.jpeg`, 300 * KIB, 2000, 1000, index % 3 ? 1 : 8),
  )
  expect(await prepareReceiptAttachments(files, 'book-1')).toEqual(files.map(({ name }) => name))
  expect(mostOpen).toBe(3)
})

test.each([
  [
    'eleven files',
    () => Array.from({ length: 11 }, () => picture('a.jpeg', 1)),
    '单笔明细最多支持 10 张凭证',
  ],
  ['a document', () => [picture('a.pdf', 1)], '请选择 10MB 以内的图片'],
  ['a huge file', () => [picture('a.jpeg', 10 * KIB * KIB + 1)], '请选择 10MB 以内的图片'],
  ['30 megapixels', () => [picture('a.jpeg', 1, 6000, 5000)], '图片无法读取或像素过大，请重新选择'],
  [
    'a broken one',
    () => [picture('a.jpeg', 1), picture('b.jpeg', 1, 0)],
    '图片无法读取或像素过大，请重新选择',
  ],
])('%s: nothing is kept', async (_, files, message) => {
  await expect(prepareReceiptAttachments(files(), 'book-1')).rejects.toThrow(message)
  // The store is called only once all pictures have passed, so a good one beside a broken one is
  // not kept either.
  expect(saveReceiptAttachments).not.toHaveBeenCalled()
})
