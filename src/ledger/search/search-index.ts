/*
 * Prepares records so that keywords, tags and dates can be tested without working them out for
 * each search. `buildSearchIndex` makes the index in slices from all rows, and `updateSearchIndex`
 * then applies changes to it in one go. The two maps and the list of days share their objects, so
 * a change must reach all three.
 */
import { compareEntriesDesc } from '../records'
import { inBatches, type SlicedWork } from '@/base/slices'
import { cleanTag, entryTags } from '../tags'
import type { TransactionRow } from '../types'

export interface SearchEntry {
  row: TransactionRow
  tags: string[]
  /** Everything a keyword may stand in, in lower case. */
  text: string
}

/** The records of one day, newest first. */
export interface SearchDay {
  date: string
  entries: SearchEntry[]
}

export interface SearchIndex {
  byId: Map<string, SearchEntry>
  byDate: Map<string, SearchDay>
  /** Newest first. */
  days: SearchDay[]
}

/** The present names of categories and accounts, by id. */
export interface EntryNames {
  categories: ReadonlyMap<string, string>
  accounts: ReadonlyMap<string, string>
}

export function* buildSearchIndex(
  rows: Iterable<TransactionRow>,
  names: EntryNames,
): SlicedWork<SearchIndex> {
  // A row that changes between two slices may come twice; the later one counts.
  const rowsById = new Map<string, TransactionRow>()
  // Grouped after repeated ids are settled, or a row whose date changed could stand under two
  // days.
  const rowsByDate = new Map<string, TransactionRow[]>()
  yield* inBatches(rows, (row) => void rowsById.set(row.id, row))
  yield* inBatches(rowsById.values(), (row) => {
    const day = rowsByDate.get(row.trans_date)
    if (day) day.push(row)
    else rowsByDate.set(row.trans_date, [row])
  })

  const index: SearchIndex = { byId: new Map(), byDate: new Map(), days: [] }
  for (const date of [...rowsByDate.keys()].sort().reverse()) {
    const entries = [...rowsByDate.get(date)!].sort(compareEntriesDesc).map((row) => createEntry(row, names))
    for (const entry of entries) index.byId.set(entry.row.id, entry)
    const day = { date, entries }
    index.byDate.set(date, day)
    index.days.push(day)
    yield
  }
  return index
}

/** Takes in what has changed; only the days concerned are sorted again. */
export function updateSearchIndex(
  index: SearchIndex,
  rows: Iterable<TransactionRow>,
  deleted: string[],
  names: EntryNames,
) {
  const changedDays = new Set<SearchDay>()
  // Entries are told apart as objects, not by id: the old and the new entry of an edited record
  // share an id and may share a day.
  const outdated = new Set<SearchEntry>()
  const forget = (id: string) => {
    const entry = index.byId.get(id)
    if (!entry) return
    index.byId.delete(id)
    outdated.add(entry)
    changedDays.add(dayOf(index, entry))
  }

  // Deletions go first, so an id that is also among the rows stays in the index.
  deleted.forEach(forget)
  for (const row of rows) {
    forget(row.id)
    const entry = createEntry(row, names)
    index.byId.set(row.id, entry)
    const day = dayOf(index, entry)
    day.entries.push(entry)
    changedDays.add(day)
  }
  for (const day of changedDays) {
    day.entries = day.entries.filter((entry) => !outdated.has(entry)).sort(newestEntryFirst)
    if (!day.entries.length) index.byDate.delete(day.date)
  }
  index.days = [...index.byDate.values()].sort((a, b) => (a.date < b.date ? 1 : -1))
}

export function createEntry(row: TransactionRow, names: EntryNames): SearchEntry {
  // A category that is missing from the lists keeps the name stored with the record.
  const category_name = names.categories.get(row.category_id ?? '') ?? row.category_name
  const account_name = names.accounts.get(row.account_id ?? '') ?? row.account_name
  const isNamed = category_name === row.category_name && account_name === row.account_name
  const tags = entryTags(row).map(cleanTag)
  // A row whose names are up to date is shared with the source, not copied. The line breaks in
  // `text` keep the keyword `ab` from matching an `a` that ends one field and a `b` that begins
  // the next.
  return {
    row: isNamed ? row : { ...row, category_name, account_name },
    tags,
    text: [row.notes, ...tags, category_name, account_name].join('\n').toLowerCase(),
  }
}

function dayOf({ byDate }: SearchIndex, { row }: SearchEntry): SearchDay {
  // The day of an old entry is found by the date in its own row, so a changed record must come as
  // a new object.
  const date = row.trans_date
  let day = byDate.get(date)
  if (!day) byDate.set(date, (day = { date, entries: [] }))
  return day
}

const newestEntryFirst = (a: SearchEntry, b: SearchEntry) => compareEntriesDesc(a.row, b.row)
