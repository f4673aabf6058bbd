import { createSha256 } from '@/base/sha256-stream'
import { finishInSlices, type SlicedWork } from '@/base/slices'
import type { RecoveryPackage } from './recovery-package'
import { addToDigest } from './write-json'

/** The browser is slow to take many small parts, and holds up the page for a large one. */
const PART = 4 * 2 ** 20

/** In bytes where they are known already. */
type Texts = Iterable<string | Uint8Array<ArrayBuffer>>

export type TextFile = ReturnType<typeof createTextFile>

/** The file of a package. It leaves the memory of the page while it is written, and ends with its digest. */
export function createTextFile(turn: () => Promise<void>) {
  const digest = createSha256()
  const encoder = new TextEncoder()
  const parts: Blob[] = []
  let waiting: Uint8Array<ArrayBuffer>[] = []
  let size = 0

  async function write(texts: Texts) {
    await finishInSlices(add(texts), turn)
    await turn()
  }

  function* add(texts: Texts): SlicedWork<void> {
    for (const text of texts) {
      const bytes = typeof text === 'string' ? encoder.encode(text) : text
      yield* addToDigest(digest, bytes)
      waiting.push(bytes)
      size += bytes.length
      if (size >= PART) put()
    }
  }

  function put() {
    parts.push(new Blob(waiting))
    waiting = []
    size = 0
  }

  /** The digest is that of an object which ends here. Then it becomes the last member. */
  function seal(): Blob {
    put()
    digest.add(encoder.encode('}'))
    const integrity: RecoveryPackage['integrity'] = { algorithm: 'SHA-256', digest: digest.finish() }
    return new Blob([...parts, `,"integrity":${JSON.stringify(integrity)}}`], { type: 'application/json' })
  }

  return { write, seal }
}
