import type { EntryCache, EntryRow } from '../store/meta-values'

/** Whether the server's list has come. Without it nobody knows what else there is. */
export const isWholeList = (cache: EntryCache | undefined): cache is EntryCache =>
  cache?.observed_seq !== undefined

/** Lays queued changes over the server's list; what they delete is left out. */
export function mergeMetadataDrafts<Row extends EntryRow>(rows: Row[], drafts: { row: Row }[]): Row[] {
  const entries = new Map(rows.map((row) => [row.id, row]))
  for (const { row } of drafts) entries.set(row.id, row)
  return [...entries.values()].filter((row) => !row.is_deleted)
}
