import { Failure } from '@/base/failure'
import type { createSha256 } from '@/base/sha256-stream'
import type { SlicedWork } from '@/base/slices'

/** Longer texts are slow to clear away. */
const LONG_TEXT = 2 ** 15

/** The digest of so many bytes takes a page about a millisecond. */
const MANY_BYTES = 2 ** 18

/** A list as JSON, in pieces of whole records. */
export function* listToJson(records: unknown[]): Generator<string> {
  let before = '['
  let texts: string[] = []
  let length = 0
  for (const record of records) {
    // JSON would say that there is nothing, and the figure would be lost.
    if (!isWritable(record)) throw new Failure('本地数据包含无法备份的数值')
    const text = JSON.stringify(record)
    texts.push(text)
    length += text.length
    if (length < LONG_TEXT) continue
    yield before + texts.join()
    before = ','
    texts = []
    length = 0
  }
  if (texts.length || before === '[') yield before + texts.join()
  yield ']'
}

export function* addToDigest(digest: ReturnType<typeof createSha256>, bytes: Uint8Array): SlicedWork<void> {
  for (let from = 0; from < bytes.length; from += MANY_BYTES) {
    digest.add(bytes.subarray(from, from + MANY_BYTES))
    yield
  }
}

function isWritable(value: unknown): boolean {
  if (typeof value === 'number') return Number.isFinite(value)
  if (typeof value !== 'object' || value === null) return true
  for (const name in value) if (!isWritable((value as Record<string, unknown>)[name])) return false
  return true
}
