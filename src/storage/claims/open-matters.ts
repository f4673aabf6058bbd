import type { LocalBookState } from '../conflicts/book-state'
import { buildConflictGroups } from '../conflicts/conflict-groups'
import { entryDraftKey, type MetaKey } from '../store/meta-keys'

/** Whether a category or an account of a book is still a draft here, or somebody is asked about a change. */
export function hasOpenMatters({ events, reviews, meta }: LocalBookState, bookId: string): boolean {
  const drafts = [entryDraftKey(bookId, 'category'), entryDraftKey(bookId, 'account')]
  return (
    meta.some(({ key }) => drafts.some((family) => key.startsWith(family))) ||
    buildConflictGroups(bookId, events, reviews).length > 0
  )
}

/** A number that this device keeps, or 0. */
export const keptNumber = ({ meta }: LocalBookState, key: MetaKey<number>): number =>
  meta.find((record) => record.key === key)?.value ?? 0
