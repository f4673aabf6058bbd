/*
 * Computes a checksum from a table of 256 remainders, one per byte value, and yields after each
 * 16384 bytes so that long input can be handled in slices.
 */
import type { SlicedWork } from '@/base/slices'

const BYTES = 2 ** 14

const REMAINDERS = Uint32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte
  for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ 0xedb88320 : crc >>> 1
  return crc
})

/** The checksum that stands in archives. */
export function* crc32(bytes: Uint8Array): SlicedWork<number> {
  let crc = ~0
  for (let from = 0; from < bytes.length; from += BYTES) {
    for (const byte of bytes.subarray(from, from + BYTES)) {
      crc = REMAINDERS[(crc ^ byte) & 0xff]! ^ (crc >>> 8)
    }
    yield
  }
  // `~` gives a signed number; the shift makes it unsigned, like the directory's `crc`.
  return ~crc >>> 0
}
