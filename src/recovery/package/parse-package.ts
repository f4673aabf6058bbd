/*
 * Turns the text of a package into an object, or throws a Failure at the first check that does not
 * hold. The checks run from size through JSON, structure and digest to the manifest, and the later
 * ones rely on the earlier: digest and manifest walk through data whose shape has been checked.
 * Long walks run in slices.
 */
import { Failure } from '@/base/failure'
import { createSha256 } from '@/base/sha256-stream'
import { finishInSlices, type SlicedWork } from '@/base/slices'
import { attachmentBytes } from './attachment-bytes'
import { checkStructure } from './check-structure'
import { countRecords, describePicture, imageReferences, withoutPicture } from './manifest'
import {
  MAX_RECOVERY_BYTES,
  type PackageData,
  type PackageManifest,
  type RecoveryPackage,
} from './recovery-package'
import { textToFile } from './text-to-file'
import { addToDigest, listToJson } from './write-json'

/** Reads the text of a package, and gives it only when all of it is sound. */
export async function parseRecoveryPackage(text: string): Promise<RecoveryPackage> {
  // One UTF-16 unit takes at most 3 bytes in UTF-8, so a text of up to 89,478,485 units must fit.
  // The bytes are counted just for lengths between that and the limit itself.
  if (await isTooLong(text)) throw new Failure('恢复包超过 256 MiB，当前版本暂不支持')
  const read = parseJson(text)
  await finishInSlices(checkStructure(read))
  const { integrity, ...members } = read as RecoveryPackage
  // The structure check does not look at `integrity`, so it may be absent here.
  const isSound =
    integrity?.algorithm === 'SHA-256' && integrity.digest === (await finishInSlices(digestOf(members)))
  if (!isSound) throw new Failure('恢复包校验失败，文件可能已损坏或被修改')
  // A fitting digest does not prove that the manifest tells the truth about the data, so it is
  // worked out again.
  const manifest = await manifestOf(members.data)
  if (JSON.stringify(manifest) !== JSON.stringify(members.manifest)) {
    throw new Failure('恢复包清单与账目或附件不一致')
  }
  return read as RecoveryPackage
}

/** Whether a text takes more bytes than a file may have. */
const isTooLong = async (text: string) =>
  text.length > MAX_RECOVERY_BYTES ||
  (text.length * 3 > MAX_RECOVERY_BYTES && (await textToFile(text)).size > MAX_RECOVERY_BYTES)

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new Failure('恢复包不是有效 JSON')
  }
}

/** Of the members as they stand there, however the file was indented. */
function* digestOf(members: Omit<RecoveryPackage, 'integrity'>): SlicedWork<string> {
  const digest = createSha256()
  const encoder = new TextEncoder()
  // The pieces are digested one by one, so the whole JSON never has to exist as a second long
  // string.
  for (const text of packageToJson(members)) {
    yield* addToDigest(digest, encoder.encode(text))
  }
  return digest.finish()
}

/**
 * Joined, the pieces are the compact JSON of the members: { a: 1, b: 2 } comes as '{"a":', '1',
 * ',"b":', '2' and '}'. Lists are written by `listToJson`, and `data` is entered because its lists
 * are the long part.
 */
function* packageToJson(members: object): Generator<string> {
  let before = '{'
  for (const [name, value] of Object.entries(members)) {
    yield `${before}${JSON.stringify(name)}:`
    if (Array.isArray(value)) yield* listToJson(value)
    else if (name === 'data') yield* packageToJson(value)
    else yield JSON.stringify(value)
    before = ','
  }
  yield '}'
}

async function manifestOf(data: PackageData): Promise<PackageManifest> {
  const attachments: PackageManifest['attachments'] = []
  // One picture after another, in the order of the records, which the manifest must repeat.
  for (const picture of data.local_attachments) {
    attachments.push(await describePicture(picture.book_id, picture.digest, await attachmentBytes(picture)))
  }
  const references = await finishInSlices(imageReferences(data))
  return {
    counts: countRecords(data),
    attachments,
    unavailable_images: withoutPicture(references, data.local_attachments),
  }
}
