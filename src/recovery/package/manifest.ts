/*
 * Works out what a manifest says about the data of a package: how many records, which pictures it
 * holds, and which ones its records name without a picture to show. References are collected from
 * the records first and then held against the pictures. A manifest is compared as JSON text when a
 * package is read, so the order of members and entries made here counts as much as their values.
 */
import { sha256 } from '@/base/sha256'
import { inBatches, type SlicedWork } from '@/base/slices'
import { SECTIONS, type ImageReference, type PackageManifest, type Section } from './recovery-package'

/** The sections whose records name pictures. */
type Records = Record<'transactions' | 'outbox_events' | 'bootstrap_rows' | 'projection_rows', object[]>

/** A record, or what holds one. */
interface Holder {
  book_id?: string
  payload?: Holder
  row?: Holder
  images?: unknown
}

/**
 * Captures the digest and the query of a picture's address on the server.
 */
const KEPT_PICTURE = /^\/api\/v1\/attachments\/by-hash\/([^/?]+)\/content\?(.*)$/s

/**
 * A section that the data lacks gets no count at all, not a zero, so the counts of an older
 * package stay as they were.
 */
export const countRecords = (data: { [Name in Section]?: object[] }) =>
  Object.fromEntries(
    SECTIONS.flatMap((section) => (data[section] ? [[section, data[section].length]] : [])),
  ) as PackageManifest['counts']

export async function describePicture(book_id: string, digest: string, content: Uint8Array<ArrayBuffer>) {
  return { book_id, digest, bytes: content.length, sha256: await sha256(content) }
}

/** Every picture that a record names, once. */
export function* imageReferences(data: Records): SlicedWork<ImageReference[]> {
  // A picture named again keeps its first place in the map, which makes the order of the list
  // repeatable.
  const references = new Map<string, ImageReference>()
  const records = [data.transactions, data.outbox_events, data.bootstrap_rows, data.projection_rows]
  for (const section of records) {
    yield* inBatches(section as Holder[], (record) => {
      // The images may lie in a payload, in a row or in the record itself, looked for in this
      // order.
      const row = record.payload ?? record.row ?? record
      if (!row.images) return
      // An empty book_id counts as none, and the one inside is tried next.
      const book_id = record.book_id || row.book_id || ''
      for (const source of imagesOf(row.images)) {
        references.set(JSON.stringify([book_id, source]), { book_id, source })
      }
    })
  }
  return [...references.values()]
}

/** Those that a package with these pictures cannot show. */
export function withoutPicture(references: ImageReference[], held: { book_id: string; digest: string }[]) {
  const keys = new Set(held.map(({ book_id, digest }) => pictureKey(book_id, digest)))
  return references.filter(({ book_id, source }) => {
    // A source of another form has no digest here and is listed as unavailable. So is one whose
    // query names another book than the record, even if the package holds that digest.
    const [, digest, query] = KEPT_PICTURE.exec(source) ?? []
    const isOwn = digest && new URLSearchParams(query).get('book_id') === book_id
    return !isOwn || !keys.has(pictureKey(book_id, digest))
  })
}

const pictureKey = (bookId: string, digest: string) => JSON.stringify([bookId, digest])

/** The pictures that a record names, however it does. */
export function imagesOf(images: unknown): string[] {
  // Text may be a JSON list or one bare source: '["a","b"]' gives two, 'a' is no JSON and gives
  // itself, and '5' parses to a number and gives none.
  const list = typeof images === 'string' ? readList(images) : images
  return Array.isArray(list) ? list.filter((image) => image && typeof image === 'string') : []
}

function readList(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return [text]
  }
}
