/*
 * Refuses a picture by its bytes before anything unpacks it. `checkPicture` has the head read by
 * the function that `MEASURES` holds for the declared type, checks the sides against the limit,
 * and only then calls the decoder, if one was given. What the decoder finds must agree with the
 * head.
 */
import { insist } from './insist'
import type { SkinImageType } from './skin-package'
import { SKIN_SPEC } from './skin-spec'

interface Size {
  width: number
  height: number
}

/** Unpacks a picture and tells its size in pixels. */
export type DecodePicture = (bytes: Uint8Array<ArrayBuffer>, mime: SkinImageType) => Promise<Size>

const ANIMATED = '请使用静态图片'

/** What a file says of its size is read first: a picture that is too large is never unpacked. */
export async function checkPicture(
  bytes: Uint8Array<ArrayBuffer>,
  mime: SkinImageType,
  decode?: DecodePicture,
) {
  const { width, height } = measureSkinImage(bytes, mime)
  // A side of 0 is refused with the same sentence as one of 2049.
  const fits = [width, height].every((side) => side > 0 && side <= SKIN_SPEC.maxImageDimension)
  insist(fits, '图片尺寸不能超过 2048px')
  if (!decode) return
  const decoded = await decode(bytes, mime)
  const isAsTold = decoded.width === width && decoded.height === height
  // Cameras store what they took upright as a turned picture, with a note to turn it back.
  const isTurned = mime === 'image/jpeg' && decoded.width === height && decoded.height === width
  insist(isAsTold || isTurned, '图片内容不完整')
}

/** The size in the head of a picture that really is of this type. */
function measureSkinImage(bytes: Uint8Array, mime: SkinImageType): Size {
  // The bytes may be a window on a larger buffer, so the offset and length must go along, or the
  // view would start at the wrong byte.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const size = MEASURES[mime](view)
  insist(size !== undefined, '图片格式或内容不正确')
  return size
}

const MEASURES: Record<SkinImageType, (view: DataView) => Size | undefined> = {
  'image/png': measurePng,
  'image/jpeg': measureJpeg,
  'image/webp': measureWebp,
}

function measurePng(view: DataView): Size | undefined {
  // The size ends at byte 24, so this length check covers the reads further down.
  const hasSignature = view.byteLength >= 24 && view.getBigUint64(0) === 0x89504e470d0a1a0an
  if (!hasSignature || wordAt(view, 12) !== 'IHDR') return undefined
  // Walks the chunks: four bytes of length, four of type, the data, four of checksum. After the
  // signature, `IHDR` with 13 bytes of data leads from 8 to 33. Each step is at least 12, so the
  // walk ends.
  for (let at = 8; at + 12 <= view.byteLength; at += view.getUint32(at) + 12) {
    insist(wordAt(view, at + 4) !== 'acTL', ANIMATED)
  }
  return { width: view.getUint32(16), height: view.getUint32(20) }
}

function measureJpeg(view: DataView): Size | undefined {
  if (view.byteLength < 2 || view.getUint16(0) !== 0xffd8) return undefined
  for (let at = 2; at + 4 <= view.byteLength;) {
    insist(view.getUint8(at) === 0xff, 'JPEG 结构无效')
    const length = view.getUint16(at + 2)
    // The length counts its own two bytes but not the marker's two.
    insist(length >= 2 && at + 2 + length <= view.byteLength, 'JPEG 数据不完整')
    const isFrame = [0xc0, 0xc1, 0xc2].includes(view.getUint8(at + 1))
    // Height comes before width. With 7 bytes or more, both lie within the segment that was just
    // checked.
    if (isFrame && length >= 7) return { width: view.getUint16(at + 7), height: view.getUint16(at + 5) }
    at += 2 + length
  }
  return undefined
}

function measureWebp(view: DataView): Size | undefined {
  // The furthest read below ends at byte 30.
  if (view.byteLength < 30 || wordAt(view, 0) !== 'RIFF' || wordAt(view, 8) !== 'WEBP') return undefined
  const kind = wordAt(view, 12)
  if (kind === 'VP8X') {
    insist(!(view.getUint8(20) & 2), ANIMATED)
    // Each side takes three bytes.
    return { width: 1 + (view.getUint32(24, true) & 0xffffff), height: 1 + (view.getUint32(26, true) >>> 8) }
  }
  if (kind === 'VP8L' && view.getUint8(20) === 0x2f) {
    // Fourteen bits for each side, stored less one: 300 by 200 is held as 299 and 199.
    const sides = view.getUint32(21, true)
    return { width: 1 + (sides & 0x3fff), height: 1 + ((sides >>> 14) & 0x3fff) }
  }
  if (kind === 'VP8 ' && view.getUint8(23) === 0x9d && view.getUint16(24) === 0x012a) {
    // The low 14 bits are the side; the upper two only tell how to scale it.
    return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff }
  }
  return undefined
}

const wordAt = (view: DataView, at: number) =>
  String.fromCharCode(...[0, 1, 2, 3].map((index) => view.getUint8(at + index)))
