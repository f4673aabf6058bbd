/*
 * Turns the bytes of a ZIP archive into a package that is still unvalidated. `unpack` follows the
 * directory entry by entry, checks what each entry claims, then unpacks the file and compares its
 * checksum. `readPackage` parses `skin.json` and adds the pictures to it as Base64. The generators
 * hand their yields up to `finishInSlices`, which drives them all.
 */
import { encodeBase64 } from '@/base/base64'
import { isObject } from '@/base/is-object'
import { finishInSlices, type SlicedWork } from '@/base/slices'
import { insist } from '../insist'
import { parseSkinJson } from '../parse-json'
import type { SkinAsset, SkinPackage } from '../skin-package'
import { SKIN_SPEC } from '../skin-spec'
import { findDirectory, isSizeAllowed, locate, openArchive, readEntry, type Entry } from './archive'
import { crc32 } from './crc32'
import { inflate } from './inflate'

type Files = Map<string, Uint8Array>

/** The package in an archive, which still has to be validated. */
export async function readSkinZip(bytes: Uint8Array): Promise<unknown> {
  return finishInSlices(readPackage(bytes))
}

function* readPackage(bytes: Uint8Array): SlicedWork<unknown> {
  const files = yield* unpack(bytes)
  const skin = parseSkinJson(files.get('skin.json')!)
  // Missing `assets` count as empty. JSON that is no object fails with the same message.
  const hasNoPictures = isObject(skin) && !Object.keys(skin.assets ?? {}).length
  insist(hasNoPictures, 'ZIP 配置中的 assets 应为空，图片放在 images 目录')
  const assets: SkinPackage['assets'] = {}
  for (const [name, content] of files) {
    const mime = typeOf(name)
    if (!mime) continue
    const asset: SkinAsset = { mime, data: '' }
    for (const piece of encodeBase64(content)) {
      asset.data += piece
      yield
    }
    assets[name] = asset
  }
  return { ...skin, assets }
}

function* unpack(bytes: Uint8Array): SlicedWork<Files> {
  const { maxPackageBytes, zip } = SKIN_SPEC
  insist(bytes.length >= 22 && bytes.length <= maxPackageBytes, 'ZIP 皮肤包不得超过 2 MiB')
  const archive = openArchive(bytes)
  const directory = findDirectory(archive)
  const files: Files = new Map()
  const places: { start: number; end: number }[] = []
  let at = directory.start
  let total = 0
  // `readEntry` refuses a name that is already in `files`, so each pass adds exactly one and the
  // size counts the entries read.
  while (files.size < directory.count) {
    const { entry, next } = readEntry(archive, at, directory.end, [...files.keys()])
    total += entry.size
    // This has to come before unpacking, because `inflate` allocates the claimed size at once.
    const fits = isSizeAllowed(entry) && total <= zip.maxExpandedBytes
    insist(fits, 'ZIP 解压体积、图片大小或压缩比例超限')
    const { packed, end } = locate(archive, entry, directory.start)
    files.set(entry.name, yield* unpackFile(entry, packed))
    places.push({ start: entry.start, end })
    at = next
  }
  insist(at === directory.end, 'ZIP 目录长度不一致')

  // In order of their starts, the files must join without a gap or an overlap. With files at 0 to
  // 100 and 100 to 250, the directory must begin at 250.
  let covered = 0
  for (const { start, end } of places.sort((one, other) => one.start - other.start)) {
    insist(start === covered, 'ZIP 含重叠或未声明数据')
    covered = end
  }
  insist(covered === directory.start && files.has('skin.json'), 'ZIP 缺少根目录 skin.json')
  return files
}

function* unpackFile({ isPacked, size, crc }: Entry, packed: Uint8Array): SlicedWork<Uint8Array> {
  const content = isPacked ? yield* inflate(packed, size) : packed
  // For a file that isn't packed, this is where a claimed size that differs from its real length
  // is noticed.
  insist(content.length === size && (yield* crc32(content)) === crc, 'ZIP 数据损坏或校验失败')
  return content
}

/** By the ending of its name. What is no picture has none. */
function typeOf(name: string) {
  if (name.endsWith('.png')) return 'image/png'
  if (name.endsWith('.webp')) return 'image/webp'
  return /\.jpe?g$/.test(name) ? 'image/jpeg' : undefined
}
