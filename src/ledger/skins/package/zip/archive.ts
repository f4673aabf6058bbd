import { insist } from '../insist'
import { PICTURE_NAME, SKIN_SPEC } from '../skin-spec'

// The strict half of the ZIP format: one disk, no encryption, nothing hidden between the files or around them.

/** The bytes of an archive, and the numbers in them. */
type Archive = ReturnType<typeof openArchive>

/** One file, as the directory tells of it. */
export interface Entry {
  name: string
  flags: number
  isPacked: boolean
  crc: number
  packedSize: number
  size: number
  /** Where its own head begins. */
  start: number
}

interface Directory {
  count: number
  start: number
  end: number
}

const HEAD = { directoryEnd: 0x06054b50, entry: 0x02014b50, file: 0x04034b50, descriptor: 0x08074b50 }
const LONGEST_COMMENT = 0xffff
/** Of all that can be said of a file: how it was packed, that sizes follow it, and that its name is UTF-8. */
const KNOWN_FLAGS = 0x080e
const SIZES_FOLLOW = 8
const DEFLATED = 8
const FOLDER = 'images/'
/** The largest size of whatever is no picture. */
const OTHER_SIZES = new Map([
  ['skin.json', SKIN_SPEC.zip.maxManifestBytes],
  ['README.md', 8192],
  [FOLDER, 0],
])
/** Kinds of files, as Unix numbers them. */
const KIND = { folder: 4, file: 8 }
const WINDOWS_LINK = 0x400
const MOST_EXPANSION = 200

export function openArchive(bytes: Uint8Array) {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const within = (at: number, length: number) => insist(at + length <= bytes.length, 'ZIP 目录不完整')
  return {
    bytes,
    u16(at: number) {
      within(at, 2)
      return view.getUint16(at, true)
    },
    u32(at: number) {
      within(at, 4)
      return view.getUint32(at, true)
    },
    /** Names that may occur have one byte a letter. */
    text: (at: number, length: number) => String.fromCharCode(...bytes.subarray(at, at + length)),
  }
}

export function findDirectory({ bytes, u16, u32 }: Archive): Directory {
  let end = bytes.length - 22
  const first = Math.max(0, end - LONGEST_COMMENT)
  while (end >= first && u32(end) !== HEAD.directoryEnd) end--
  insist(end >= first, 'ZIP 目录不完整')
  const count = u16(end + 10)
  const length = u32(end + 12)
  const start = u32(end + 16)
  const isOnOneDisk = u16(end + 4) === 0 && u16(end + 6) === 0 && u16(end + 8) === count
  const isSmall = count >= 1 && count <= SKIN_SPEC.zip.maxEntries && length <= 16384
  const isLast = start + length === end && end + 22 + u16(end + 20) === bytes.length
  insist(isOnOneDisk && isSmall && isLast, '不支持分卷、ZIP64、额外尾部或超量目录的 ZIP')
  return { count, start, end }
}

/** What the directory tells of one file, and where the next one follows. No two may have one name on any device. */
export function readEntry(archive: Archive, at: number, end: number, taken: string[]) {
  const { u16, u32 } = archive
  insist(at + 46 <= end && u32(at) === HEAD.entry, 'ZIP 目录无效')
  const nameLength = u16(at + 28)
  const next = at + 46 + nameLength + u16(at + 30) + u16(at + 32)
  insist(next <= end, 'ZIP 文件名无效')
  const name = archive.text(at + 46, nameLength)
  const isTaken = taken.some((other) => other.toLowerCase() === name.toLowerCase())
  insist(isAllowedSkinZipName(name) && !isTaken, 'ZIP 含非法或重复路径')

  const flags = u16(at + 8)
  const method = u16(at + 10)
  const attributes = u32(at + 38)
  const isPlain = u16(at + 6) <= 20 && !(flags & ~KNOWN_FLAGS) && [0, DEFLATED].includes(method)
  const isLink = ![0, name === FOLDER ? KIND.folder : KIND.file].includes(attributes >>> 28)
  const isHere = u16(at + 34) === 0 && !isLink && !(attributes & WINDOWS_LINK)
  insist(isPlain && isHere, 'ZIP 不支持加密、链接、分卷或此压缩算法')

  const entry: Entry = {
    name,
    flags,
    isPacked: method === DEFLATED,
    crc: u32(at + 16),
    packedSize: u32(at + 20),
    size: u32(at + 24),
    start: u32(at + 42),
  }
  return { entry, next }
}

const isAllowedSkinZipName = (name: string) => OTHER_SIZES.has(name) || PICTURE_NAME.test(name)

/** No file may claim more room than it can need, and nothing shrinks so well as a file that was made to burst. */
export const isSizeAllowed = ({ name, size, packedSize }: Entry) =>
  size <= (OTHER_SIZES.get(name) ?? SKIN_SPEC.maxAssetBytes) && size <= MOST_EXPANSION * (packedSize || 1)

/** The packed content of a file, and where all that belongs to the file ends. The directory begins at `limit`. */
export function locate(archive: Archive, entry: Entry, limit: number) {
  const { u16, u32 } = archive
  const { start, flags, isPacked, name, packedSize } = entry
  const isSame =
    start + 30 <= limit &&
    u32(start) === HEAD.file &&
    u16(start + 6) === flags &&
    u16(start + 8) === (isPacked ? DEFLATED : 0)
  insist(isSame, 'ZIP 本地头与目录不一致')
  const nameLength = u16(start + 26)
  const from = start + 30 + nameLength + u16(start + 28)
  const to = from + packedSize
  insist(archive.text(start + 30, nameLength) === name && to <= limit, 'ZIP 本地路径或长度不一致')
  const packed = archive.bytes.subarray(from, to)
  if (!(flags & SIZES_FOLLOW)) {
    insist(hasSizes(archive, start + 14, entry), 'ZIP 长度声明不一致')
    return { packed, end: to }
  }
  const sizes = u32(to) === HEAD.descriptor ? to + 4 : to
  insist(sizes + 12 <= limit && hasSizes(archive, sizes, entry), 'ZIP 数据描述符无效')
  return { packed, end: sizes + 12 }
}

const hasSizes = ({ u32 }: Archive, at: number, { crc, packedSize, size }: Entry) =>
  u32(at) === crc && u32(at + 4) === packedSize && u32(at + 8) === size
