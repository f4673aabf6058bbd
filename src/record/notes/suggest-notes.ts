import { deviceDate } from '@/ledger/calendar'
import { DAY_MS } from '@/ledger/dates'
import { PLANNED } from '@/ledger/record-sources'
import type { TransactionRow } from '@/ledger/types'
import { listBookRows } from '@/storage/views'
import { getCategoryTags } from '../tags/category-tags'
import { KINDRED_CATEGORIES, subTagPresets } from './sub-tag-presets'

type PastRecord = Pick<
  TransactionRow,
  'notes' | 'raw_notes' | 'category_id' | 'category_name' | 'trans_date' | 'trans_time' | 'created_at'
>

const MOST_SUGGESTIONS = 15
const LONGEST_NOTE = 20

/** What people wrote for this category before, often and lately used notes first, then what suits its name or is its tag. */
export function suggestNotes(categoryName = '', categoryId = '', rows?: readonly PastRecord[]): string[] {
  const name = categoryName.trim()
  if (!name && !categoryId) return []
  const isOfCategory = (row: PastRecord) =>
    (name && row.category_name?.trim() === name) || (categoryId && row.category_id === categoryId)
  const past = (rows?.length ? rows : listBookRows()).filter(isOfCategory)
  const suggestions = [...rankNotes(past), ...notesKeywordPresets(name), ...getCategoryTags(name)]
  return [...new Set(suggestions)].slice(0, MOST_SUGGESTIONS)
}

/** This year's and last year's records: to copy a long ledger whole would delay the opening of a screen. */
export function recentRecords(bookId: string): TransactionRow[] {
  const year = Number(deviceDate().slice(0, 4))
  return [year, year - 1].flatMap((one) => listBookRows(bookId, String(one)))
}

export function notesKeywordPresets(categoryName: string): readonly string[] {
  const name = categoryName.trim()
  const kindred = KINDRED_CATEGORIES.find(([pattern]) => pattern.test(name))
  return subTagPresets.get(name) ?? subTagPresets.get(kindred?.[1] ?? '') ?? []
}

function rankNotes(rows: readonly PastRecord[]): string[] {
  const now = Date.now()
  const uses = new Map<string, { score: number; last: number }>()
  for (const row of rows) {
    const note = row.notes?.replace(PLANNED, '').trim() || withoutTag(row.raw_notes)
    if (!note || note.length > LONGEST_NOTE) continue
    const time = timeOf(row, now)
    const { score, last } = uses.get(note) ?? { score: 0, last: 0 }
    uses.set(note, { score: score + weightByAge(now - time), last: Math.max(last, time) })
  }
  const ranked = [...uses].sort(([, a], [, b]) => b.score - a.score || b.last - a.last)
  return ranked.map(([note]) => note)
}

function weightByAge(age: number) {
  if (age <= 7 * DAY_MS) return 3
  return age <= 30 * DAY_MS ? 1 : 0.05
}

function timeOf({ trans_date, trans_time, created_at }: PastRecord, now: number) {
  const onDevice = Date.parse(`${trans_date}T${trans_time || '12:00:00'}`)
  return onDevice || Date.parse(created_at ?? '') || now - 30 * DAY_MS
}

/** The server puts the tag of a record in front of its raw notes. */
const withoutTag = (notes?: string | null) => notes?.replace(/^\s*#\S+/, '').trim()
