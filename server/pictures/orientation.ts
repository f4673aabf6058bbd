const LOWER_BYTE_FIRST = Buffer.from([0x12, 1, 3, 0, 1, 0, 0, 0])
/** The reader looks no further. */
const BEGINNING = 500

/**
 * Photos say how the phone was held. The reader understands it only with the higher byte first, which half of all phones
 * don't write, and would read their photos lying on the side.
 */
export function tellOrientation(photo: Buffer): Buffer {
  const at = photo.subarray(0, BEGINNING).indexOf(LOWER_BYTE_FIRST)
  if (at < 0 || photo.readUInt16BE(0) !== 0xffd8) return photo
  const told = Buffer.from(photo)
  told.set([1, 0x12, 0, 3, 0, 0, 0, 1, 0, photo[at + 8]!, 0, 0], at)
  return told
}
