import { Failure } from '@/base/failure'
import type { createSha256 } from '@/base/sha256-stream'
import type { SlicedWork } from '@/base/slices'

/** Both take a page about a millisecond. */
const LONG_TEXT = 2 ** 17
const MANY_BYTES = 2 ** 18

/** A list as JSON, in pieces of whole records. */
export function* listToJson(records: unknown[]): Generator<string> {
  let text = '['
  for (const [index, record] of records.entries()) {
    // JSON would say that there is nothing, and the figure would be lost.
    if (!isWritable(record)) throw new Failure('本地数据包含无法备份的数值')
    text += index ? `,${JSON.stringify(record)}` : JSON.stringify(record)
    if (text.length < LONG_TEXT) continue
    yield text
    text = ''
  }
  yield `${text}]`
}

export function* addToDigest(digest: ReturnType<typeof createSha256>, bytes: Uint8Array): SlicedWork<void> {
  for (let from = 0; from < bytes.length; from += MANY_BYTES) {
    digest.add(bytes.subarray(from, from + MANY_BYTES))
    yield
  }
}

function isWritable(value: unknown): boolean {
  if (typeof value === 'number') return Number.isFinite(value)
  return typeof value !== 'object' || value === null || Object.values(value).every(isWritable)
}
