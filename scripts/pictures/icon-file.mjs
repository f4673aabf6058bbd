/**
 * Builds a directory with one entry of fixed size per picture and puts the PNG files behind it
 * unchanged; the offsets hold only while entries and files keep the same order.
 */
const HEADER = 6
const ENTRY = 16

/** Packs square PNG pictures of up to 255 pixels into one .ico file. */
export function iconFile(pictures) {
  const directory = Buffer.alloc(HEADER + ENTRY * pictures.length)
  directory.writeUInt16LE(1, 2)
  directory.writeUInt16LE(pictures.length, 4)
  let offset = directory.length
  for (const [index, picture] of pictures.entries()) {
    const entry = HEADER + ENTRY * index
    // A PNG holds its width at byte 16.
    const size = picture.readUInt32BE(16)
    directory.writeUInt8(size, entry)
    directory.writeUInt8(size, entry + 1)
    directory.writeUInt16LE(1, entry + 4)
    directory.writeUInt16LE(32, entry + 6)
    directory.writeUInt32LE(picture.length, entry + 8)
    directory.writeUInt32LE(offset, entry + 12)
    offset += picture.length
  }
  return Buffer.concat([directory, ...pictures])
}
