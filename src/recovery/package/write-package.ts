import { encodeBase64 } from '@/base/base64'
import { Failure } from '@/base/failure'
import { createSha256 } from '@/base/sha256-stream'
import { finishInSlices, nextTurn, type SlicedWork } from '@/base/slices'
import { getClientVersionName } from '@/platform/run-mode'
import type { LocalAttachment } from '@/storage/store/schema'
import type { StoredRecords } from '@/storage/store/stored-records'
import { checkStructure } from './check-structure'
import { MAX_ENCRYPTED_TEXT } from './encryption'
import { countRecords, describePicture, imageReferences, withoutPicture } from './manifest'
import {
  MAX_RECOVERY_BYTES,
  RECOVERY_FORMAT,
  type PackageFile,
  type PackageHead,
  type PackageManifest,
  type RecoveryPackage,
  type Sidecar,
} from './recovery-package'
import { addToDigest, listToJson } from './write-json'

interface Writing {
  encrypted: boolean
  /** Throws when the file is no longer wanted. */
  guard: () => void
}

type Turn = () => Promise<void>

/** More than a package says about itself, and more than it says about each of its pictures. */
const DESCRIPTION = 2048

/**
 * Writes all that a device holds of a ledger. Where that is too much for one file, pictures stay out that the server
 * holds, the oldest first.
 */
export async function createRecoveryPackage(
  user_key: string,
  snapshot: StoredRecords,
  sidecars: Sidecar[],
  { encrypted, guard }: Writing,
): Promise<PackageFile> {
  const turn = async () => {
    await nextTurn()
    guard()
  }
  const head = describe(user_key)
  const { outbox: outbox_events, ...stores } = snapshot
  const data = { ...stores, outbox_events }
  // What could not be read again would be no backup.
  await finishInSlices(checkStructure({ ...head, data, sidecars }), turn)
  const texts = await finishInSlices(encodeSections(data), turn)
  const references = await finishInSlices(imageReferences(data), turn)

  const size = sizeOf(texts) + new Blob([JSON.stringify([sidecars, references])]).size + DESCRIPTION
  const room = (encrypted ? MAX_ENCRYPTED_TEXT : MAX_RECOVERY_BYTES) - size
  const local_attachments = choosePictures(data.local_attachments, room)

  const file = createFile(turn)
  await file.write([JSON.stringify(head).slice(0, -1), ',"data":{'])
  let attachments: PackageManifest['attachments'] = []
  for (const [index, [section, text]] of texts.entries()) {
    await file.write([index ? ',' : '', `"${section}":`, ...text])
    if (section === 'local_attachments') attachments = await writePictures(file, local_attachments)
  }
  const manifest: PackageManifest = {
    counts: countRecords({ ...data, local_attachments }),
    attachments,
    unavailable_images: withoutPicture(references, local_attachments),
  }
  await file.write([`},"sidecars":${JSON.stringify(sidecars)},"manifest":${JSON.stringify(manifest)}`])
  return { exported_at: head.exported_at, text: file.seal() }
}

const describe = (user_key: string): PackageHead => ({
  format: RECOVERY_FORMAT,
  schema_version: 1,
  database_version: 7,
  app: 'Coin-Quill 禾禾记账',
  version: getClientVersionName().replace(/^v/, ''),
  exported_at: new Date().toISOString(),
  user_key,
})

/** Each section as its text. That of the pictures is empty: each of them is read when its turn comes. */
function* encodeSections(
  data: Record<string, object[]>,
): SlicedWork<[section: string, Uint8Array<ArrayBuffer>[]][]> {
  const encoder = new TextEncoder()
  const sections: [string, Uint8Array<ArrayBuffer>[]][] = []
  for (const [section, records] of Object.entries(data)) {
    const texts: Uint8Array<ArrayBuffer>[] = []
    sections.push([section, texts])
    if (section === 'local_attachments') continue
    for (const text of listToJson(records)) {
      texts.push(encoder.encode(text))
      yield
    }
  }
  return sections
}

const sizeOf = (sections: [string, Uint8Array[]][]) =>
  sections.flatMap(([, texts]) => texts).reduce((size, { length }) => size + length, 0)

function choosePictures(pictures: LocalAttachment[], room: number): LocalAttachment[] {
  const chosen = new Set(pictures.filter((picture) => !isElsewhere(picture)))
  let left = room - [...chosen].reduce((size, picture) => size + packedSize(picture), 0)
  if (left < 0) throw new Failure('恢复包的最小预计大小已超过 256 MiB，已停止编码；原账目和附件保留')
  for (const picture of pictures.filter(isElsewhere).sort((a, b) => b.created_at - a.created_at)) {
    left -= packedSize(picture)
    if (left < 0) break
    chosen.add(picture)
  }
  return pictures.filter((picture) => chosen.has(picture))
}

/** The server has it. */
const isElsewhere = ({ status }: LocalAttachment) => status === 'READY'

const packedSize = ({ blob }: LocalAttachment) => Math.ceil(blob.size / 3) * 4 + DESCRIPTION

async function writePictures(file: TextFile, pictures: LocalAttachment[]) {
  const described: PackageManifest['attachments'] = []
  for (const { blob, ...picture } of pictures) {
    const content = new Uint8Array(await blob.arrayBuffer())
    const text = await finishInSlices(encodeBase64(content))
    const data_url = `data:${blob.type || 'application/octet-stream'};base64,${text}`
    await file.write([described.length ? ',' : '[', JSON.stringify({ ...picture, data_url })])
    described.push(await describePicture(picture.book_id, picture.digest, content))
  }
  await file.write([described.length ? ']' : '[]'])
  return described
}

type TextFile = ReturnType<typeof createFile>

/** A long text that leaves the memory of the page while it is written, with its digest at the end. */
function createFile(turn: Turn) {
  const digest = createSha256()
  const encoder = new TextEncoder()
  const parts: BlobPart[] = []

  function* add(texts: (string | Uint8Array<ArrayBuffer>)[]): SlicedWork<void> {
    for (const text of texts) {
      const bytes = typeof text === 'string' ? encoder.encode(text) : text
      yield* addToDigest(digest, bytes)
      parts.push(new Blob([bytes]))
    }
  }

  async function write(texts: (string | Uint8Array<ArrayBuffer>)[]) {
    await finishInSlices(add(texts), turn)
    await turn()
  }

  /** The digest is that of an object which ends here; then it is added as a last member. */
  function seal(): Blob {
    digest.add(encoder.encode('}'))
    const integrity: RecoveryPackage['integrity'] = { algorithm: 'SHA-256', digest: digest.finish() }
    return new Blob([...parts, `,"integrity":${JSON.stringify(integrity)}}`], { type: 'application/json' })
  }

  return { write, seal }
}
