import { Failure } from '@/base/failure'
import type { TransactionRow } from './types'

type Tagged = Pick<TransactionRow, 'tag' | 'tags'>

const MOST_TAGS = 5
const LONGEST_TAG = 50

export function normalizeTags(list: unknown): string[] {
  if (list === undefined || list === null) return []
  if (!Array.isArray(list) || list.length > MOST_TAGS) throw new Failure('每笔最多 5 个文字标签')
  return [...new Set(list.map(normalizeTag))]
}

export function entryTags(row: Tagged): string[] {
  if (Array.isArray(row.tags)) return row.tags
  return row.tag ? [row.tag] : []
}

/**
 * The tag fields that a change of a record leads to; none when it leaves the tags alone. Older callers know only the
 * first tag: when they change it, the others stay.
 */
export function mergeTagPatch(patch: Tagged, previous?: Tagged): Tagged {
  if (patch.tags !== undefined && !changesFirstTagOnly(patch, previous)) {
    const tags = normalizeTags(patch.tags)
    return { tags, tag: tags[0] ?? null }
  }
  if (patch.tag === undefined) return {}

  const others = previous ? entryTags(previous).slice(1) : []
  const first = patch.tag || null
  return { tags: first ? [first, ...others.filter((tag) => tag !== first)] : others, tag: first }
}

export function toggleTag(tags: string[], tag: string): string[] {
  return tags.includes(tag) ? tags.filter((other) => other !== tag) : normalizeTags([...tags, tag])
}

export function normalizeTag(value: unknown): string {
  if (typeof value !== 'string') throw new Failure('标签必须为文字')
  const tag = cleanTag(value)
  const characters = [...tag]
  if (!tag || characters.length > LONGEST_TAG || characters.some((character) => character < ' ')) {
    throw new Failure('标签需为 1–50 个字符，不能包含控制字符')
  }
  return tag
}

/** One spelling for a tag, whatever its length. */
export const cleanTag = (text: string) => text.trim().replace(/^#+/, '').trim().normalize('NFC')

function changesFirstTagOnly(patch: Tagged, previous?: Tagged): boolean {
  if (!previous || patch.tag === undefined || patch.tag === previous.tag) return false
  const former = entryTags(previous)
  return patch.tags?.length === former.length && former.every((tag, index) => tag === patch.tags![index])
}
