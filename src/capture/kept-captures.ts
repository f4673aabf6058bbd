import { captureKey, listedCaptureKey, type CaptureIndexEntry, type MetaKey } from '@/storage/store/meta-keys'
import type { MetaTable } from '@/storage/store/meta-table'
import type { AutomationCapture } from './types'

// Where captures lie, for whoever is in the midst of a transaction. The first page load brings this along.

export const keyOf = ({ book_id, source }: AutomationCapture) => captureKey(book_id, source.ref)
export const pendingMirrorKey = ({ book_id, source }: AutomationCapture) =>
  listedCaptureKey(book_id, source.ref)

/** Keeps a capture and lists it in the inbox. */
export function putListed(meta: MetaTable, capture: AutomationCapture) {
  meta.set(keyOf(capture), capture)
  meta.set(pendingMirrorKey(capture), capture)
}

/** The captures that an index names, each once. */
export async function capturesIn(
  meta: MetaTable,
  families: MetaKey<CaptureIndexEntry>[],
): Promise<AutomationCapture[]> {
  const entries = (await Promise.all(families.map((family) => meta.family(family)))).flat()
  const keys = new Set(entries.map(({ capture_key }) => capture_key))
  const captures = await Promise.all([...keys].map((key) => meta.value(key)))
  return captures.filter((capture) => capture !== undefined)
}
