/** How many points a PNG, JPEG or WebP picture says that it has; none where its beginning is damaged. */
export function pictureArea(picture: Buffer): number {
  try {
    if (picture.readUInt32BE(0) === 0x89504e47) return picture.readUInt32BE(16) * picture.readUInt32BE(20)
    if (picture.readUInt16BE(0) === 0xffd8) return areaOfJpeg(picture)
    if (picture.toString('latin1', 8, 12) === 'WEBP') return areaOfWebp(picture)
  } catch {
    // It ends before it has said it.
  }
  return 0
}

/** One segment follows the other, and one of those from C0 on tells the size. */
function areaOfJpeg(picture: Buffer): number {
  let at = 2
  for (;;) {
    const kind = picture.readUInt16BE(at)
    const tellsSize = kind >= 0xffc0 && kind <= 0xffcf && ![0xffc4, 0xffc8, 0xffcc].includes(kind)
    if (tellsSize) return picture.readUInt16BE(at + 5) * picture.readUInt16BE(at + 7)
    at += 2 + picture.readUInt16BE(at + 2)
  }
}

function areaOfWebp(picture: Buffer): number {
  const kind = picture.toString('latin1', 12, 16)
  if (kind === 'VP8X') return (picture.readUIntLE(24, 3) + 1) * (picture.readUIntLE(27, 3) + 1)
  if (kind === 'VP8 ') return (picture.readUInt16LE(26) & 0x3fff) * (picture.readUInt16LE(28) & 0x3fff)
  const sides = picture.readUInt32LE(21)
  return ((sides & 0x3fff) + 1) * (((sides >>> 14) & 0x3fff) + 1)
}
