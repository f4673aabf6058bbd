/*
 * Turns a snapshot of the local store into one JSON text with its digest at the end. Everything
 * but the pictures is encoded first, because its size decides how much room is left for them; then
 * the members are written in the order in which they stand in the file. The work is done in slices
 * with a guard asked between them, so a throw from it ends the writing and no file is returned.
 * The text itself is not encrypted here.
 */
import { encodeBase64 } from '@/base/base64'
import { finishInSlices, nextTurn, type SlicedWork } from '@/base/slices'
import { getClientVersionName } from '@/platform/run-mode'
import type { LocalAttachment } from '@/storage/store/schema'
import type { StoredRecords } from '@/storage/store/stored-records'
import { checkStructure } from './check-structure'
import { choosePictures } from './choose-pictures'
import { MAX_ENCRYPTED_TEXT } from './encryption'
import { countRecords, describePicture, imageReferences, withoutPicture } from './manifest'
import {
  MAX_RECOVERY_BYTES,
  RECOVERY_FORMAT,
  type PackageFile,
  type PackageHead,
  type PackageManifest,
  type Sidecar,
} from './recovery-package'
import { createTextFile, type TextFile } from './text-file'
import { listToJson } from './write-json'

interface Writing {
  encrypted: boolean
  /** Throws when the file is no longer wanted. */
  guard: () => void
}

/** More than a package says about itself. */
const DESCRIPTION = 2048

/**
 * Writes all that a device holds of a ledger. Where that is too much for one file, pictures stay out that the server
 * holds.
 */
export async function createRecoveryPackage(
  user_key: string,
  snapshot: StoredRecords,
  sidecars: Sidecar[],
  { encrypted, guard }: Writing,
): Promise<PackageFile> {
  // The guard comes after the pause, since what it checks may have changed meanwhile.
  const turn = async () => {
    await nextTurn()
    guard()
  }
  const head = describePackage(user_key)
  const { outbox: outbox_events, ...stores } = snapshot
  const data = { ...stores, outbox_events }
  // What could not be read again would be no backup.
  await finishInSlices(checkStructure({ ...head, data, sidecars }), turn)

  const { sections, size } = await finishInSlices(encodeSections(data), turn)
  const references = await finishInSlices(imageReferences(data), turn)
  // Measured as a Blob to get bytes, not characters: '面' is one character but three bytes. All
  // references are counted, as if every one of them ended up among the unavailable images.
  const beside = new Blob([JSON.stringify([sidecars, references])]).size + DESCRIPTION
  const most = encrypted ? MAX_ENCRYPTED_TEXT : MAX_RECOVERY_BYTES
  const local_attachments = choosePictures(data.local_attachments, most - size - beside)

  const file = createTextFile(turn)
  // Without its last brace the head stays open, and `data` follows as its next member.
  await file.write([JSON.stringify(head).slice(0, -1), ',"data":'])
  const attachments: PackageManifest['attachments'] = []
  for (const [index, [name, texts]] of sections.entries()) {
    await file.write([index ? ',' : '{', `"${name}":`, ...texts])
    if (name === 'local_attachments') attachments.push(...(await writePictures(file, local_attachments)))
  }
  // The counts are of the pictures chosen, not of all that the device holds. The manifest can only
  // come after the pictures, whose descriptions arise while they are written.
  const manifest: PackageManifest = {
    counts: countRecords({ ...data, local_attachments }),
    attachments,
    unavailable_images: withoutPicture(references, local_attachments),
  }
  // The first brace closes `data`. The outer object stays open, because `seal` adds the digest and
  // the last brace.
  await file.write([`},"sidecars":${JSON.stringify(sidecars)},"manifest":${JSON.stringify(manifest)}`])
  return { exported_at: head.exported_at, text: file.seal() }
}

const describePackage = (user_key: string): PackageHead => ({
  format: RECOVERY_FORMAT,
  schema_version: 1,
  database_version: 7,
  app: 'Coin-Quill 禾禾记账',
  version: getClientVersionName().replace(/^v/, ''),
  exported_at: new Date().toISOString(),
  user_key,
})

interface EncodedSections {
  sections: [name: string, texts: Uint8Array<ArrayBuffer>[]][]
  /** In bytes. */
  size: number
}

/** The section of the pictures stays empty: each of them is read when its turn comes. */
function* encodeSections(data: Record<string, object[]>): SlicedWork<EncodedSections> {
  const encoder = new TextEncoder()
  const encoded: EncodedSections = { sections: [], size: 0 }
  for (const [name, records] of Object.entries(data)) {
    const texts: Uint8Array<ArrayBuffer>[] = []
    encoded.sections.push([name, texts])
    // The name is already in the list, so the section keeps its place, and `writePictures` later
    // supplies the whole array, brackets included.
    if (name === 'local_attachments') continue
    for (const text of listToJson(records)) {
      const bytes = encoder.encode(text)
      texts.push(bytes)
      encoded.size += bytes.length
      yield
    }
  }
  return encoded
}

async function writePictures(file: TextFile, pictures: LocalAttachment[]) {
  const described: PackageManifest['attachments'] = []
  for (const { blob, ...picture } of pictures) {
    const content = new Uint8Array(await blob.arrayBuffer())
    const data_url = `data:${blob.type || 'application/octet-stream'};base64,`
    // `data_url` is the last member, so cutting off `"}` leaves its string open: `…;base64,` is
    // followed directly by the content, and `"}` is written after it. Base64 has no character that
    // JSON would need to escape.
    await file.write([described.length ? ',' : '[', JSON.stringify({ ...picture, data_url }).slice(0, -2)])
    await file.write(encodeBase64(content))
    await file.write(['"}'])
    described.push(await describePicture(picture.book_id, picture.digest, content))
  }
  // With no pictures the loop never wrote the opening bracket, so both are written here.
  await file.write([described.length ? ']' : '[]'])
  return described
}
