import type { AccountRow, CategoryRow, MetadataKind } from '@/ledger/types'

export type EntryRow = CategoryRow | AccountRow

/** The server's list of a book's categories or accounts, as the device last received it. */
export interface EntryCache {
  rows: EntryRow[]
  /** Rises with every change of the list, also with local ones: a list fetched before it is stale. */
  revision: number
  /** The server sequence that the list reflects; 0 or missing when it came without one. */
  observed_seq?: number
}

/** A category or account as a queued change leaves it. */
export interface EntryDraft {
  row: EntryRow
  sync_id: string
}

export const entryCacheKey = (bookId: string, kind: MetadataKind) => `entry:${bookId}:${kind}`

/** Without an id: what the keys of all drafts of that kind begin with. */
export const entryDraftKey = (bookId: string, kind: MetadataKind, id = '') =>
  `entry-draft:${bookId}:${kind}:${id}`

/** Lays queued changes over the server's list; what they delete is left out. */
export function mergeMetadataDrafts<Row extends EntryRow>(rows: Row[], drafts: { row: Row }[]): Row[] {
  const entries = new Map(rows.map((row) => [row.id, row]))
  for (const { row } of drafts) entries.set(row.id, row)
  return [...entries.values()].filter((row) => !row.is_deleted)
}
