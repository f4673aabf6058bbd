/*
 * Compares the streamed digest with `sha256` for lengths 0 to 199, which cross the block and
 * padding limits several times.
 */
import { expect, test } from 'vitest'
import { sha256 } from './sha256'
import { createSha256 } from './sha256-stream'

test('what comes in pieces has the digest of the whole, however long it is', async () => {
  for (let length = 0; length < 200; length++) {
    const bytes = Uint8Array.from({ length }, (_, index) => (index * 167 + length) % 256)
    const digest = createSha256()
    // Up to 89 bytes come in one piece, longer inputs in pieces of 1 to 90.
    for (let from = 0; from < length; from += 1 + (length % 90)) {
      digest.add(bytes.subarray(from, from + 1 + (length % 90)))
    }
    expect(digest.finish()).toBe(await sha256(bytes))
  }
})
