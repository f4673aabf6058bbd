import { canonicalJson } from '@/base/canonical-json'
import { isObject } from '@/base/is-object'
import { sha256 } from '@/base/sha256'
import type { LegacyBackup, LegacyRow } from './legacy-backup'

/** All that old data tells of one record. */
export interface LegacyItem {
  key: string
  source_book: string
  /** Missing when it had none that could be used. */
  source_id?: string
  /** As a list held it; without one, as its first change did. */
  raw: LegacyRow
  events: LegacyRow[]
  hasMirror: boolean
  /** Two lists tell different things of it. */
  isDisputed: boolean
}

/** These name no particular book. */
const NO_BOOK = new Map([
  ['unknown', '未标明账本'],
  ['default', '旧默认账本'],
])

export const legacyBookName = (id: string) => NO_BOOK.get(id) ?? id

export const isLegacyId = (value: unknown): value is string =>
  typeof value === 'string' && /^[\w-]{1,64}$/.test(value)

export function groupLegacyItems({ transactions, outbox }: LegacyBackup): LegacyItem[] {
  const items = new Map<string, LegacyItem>()

  function itemOf(raw: LegacyRow): LegacyItem {
    const source_book = isLegacyId(raw.book_id) ? raw.book_id : 'unknown'
    const source_id = isLegacyId(raw.id) ? raw.id : undefined
    const key = `${source_book}:${source_id ?? `invalid ${items.size}`}`
    const item = items.get(key) ?? {
      key,
      source_book,
      source_id,
      raw,
      events: [],
      hasMirror: false,
      isDisputed: false,
    }
    items.set(key, item)
    return item
  }

  for (const row of transactions) {
    const item = itemOf(row)
    item.hasMirror = true
    item.isDisputed ||= canonicalJson(item.raw) !== canonicalJson(row)
  }
  for (const event of outbox) itemOf(changedRow(event)).events.push(event)
  return [...items.values()]
}

/** The record that a change is about. Some old changes are the record itself. */
export function changedRow(event: LegacyRow): LegacyRow {
  const { payload, book_id } = event
  return isObject(payload) ? { ...payload, book_id: payload.book_id ?? book_id } : event
}

/** The id that an item gets in a book: always the same one, so that it is never taken in twice. */
export async function targetIdOf({ source_book, source_id }: LegacyItem, bookId: string) {
  if (!source_id || source_book === bookId || NO_BOOK.has(source_book)) return source_id
  const origin = canonicalJson({ target: bookId, source: source_book, id: source_id })
  return `r-${(await sha256(new TextEncoder().encode(origin))).slice(0, 32)}`
}
