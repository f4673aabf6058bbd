import type { LocalBookState } from '../conflicts/book-state'
import { buildConflictGroups } from '../conflicts/conflict-groups'
import { entryDraftKey, type MetaKey } from '../store/meta-keys'
import type { EntryDraft } from '../store/meta-values'
import type { MetaRecord } from '../store/schema'

/** Whether a category or an account of a book is still a draft here, or somebody is asked about a change. */
export function hasOpenMatters({ events, reviews, meta }: LocalBookState, bookId: string): boolean {
  return draftsIn(meta, bookId).length > 0 || buildConflictGroups(bookId, events, reviews).length > 0
}

export function draftsIn(meta: MetaRecord[], bookId: string): EntryDraft[] {
  const families = [entryDraftKey(bookId, 'category'), entryDraftKey(bookId, 'account')]
  return meta.flatMap(({ key, value }) => (families.some((family) => key.startsWith(family)) ? value : []))
}

/** A number that this device keeps, or 0. */
export const keptNumber = ({ meta }: LocalBookState, key: MetaKey<number>): number =>
  meta.find((record) => record.key === key)?.value ?? 0
