/** How many points a PNG, JPEG or WebP picture says that it has; none where that can't be told. */
export function pictureArea(picture: Buffer): number {
  try {
    if (picture.readUInt32BE(0) === 0x89504e47) return areaOfPng(picture)
    if (picture.readUInt16BE(0) === 0xffd8) return areaOfJpeg(picture)
    if (picture.toString('latin1', 8, 12) === 'WEBP') return areaOfWebp(picture)
  } catch {
    // It ends before it has said it.
  }
  return 0
}

const areaOfPng = (picture: Buffer) =>
  picture.toString('latin1', 12, 16) === 'IHDR' ? picture.readUInt32BE(16) * picture.readUInt32BE(20) : 0

/** One segment follows the other, and one of those from C0 on tells the size. */
function areaOfJpeg(picture: Buffer): number {
  for (let at = 2; picture.readUInt8(at) === 0xff; at += picture.readUInt16BE(at)) {
    // Any number of such bytes may stand before a segment.
    while (picture.readUInt8(at) === 0xff) at += 1
    const kind = picture.readUInt8(at)
    at += 1
    // These have no length, and no place before the size.
    if (kind <= 1 || (kind >= 0xd0 && kind <= 0xd9)) return 0
    const tellsSize = kind >= 0xc0 && kind <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(kind)
    if (tellsSize) return picture.readUInt16BE(at + 3) * picture.readUInt16BE(at + 5)
  }
  return 0
}

function areaOfWebp(picture: Buffer): number {
  const kind = picture.toString('latin1', 12, 16)
  if (kind === 'VP8X') return (picture.readUIntLE(24, 3) + 1) * (picture.readUIntLE(27, 3) + 1)
  if (kind === 'VP8 ') return (picture.readUInt16LE(26) & 0x3fff) * (picture.readUInt16LE(28) & 0x3fff)
  if (kind !== 'VP8L') return 0
  const sides = picture.readUInt32LE(21)
  return ((sides & 0x3fff) + 1) * (((sides >>> 14) & 0x3fff) + 1)
}
