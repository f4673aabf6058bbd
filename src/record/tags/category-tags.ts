import { Failure } from '@/base/failure'
import { cleanTag } from '@/ledger/tags'
import { readCopy, writeCopy } from '@/link/copies/local-copies'
import { fetchAllTags } from '@/link/metadata/category-tag-requests'
import { getUserKey } from '@/platform/app-storage'
import type { Disposables } from '@/platform/disposables'
import { announce } from '@/platform/events'
import type { CategoryTags } from '@/protocol/tags'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { live } from '@/storage/live'
import { categoryTagPresets, misfiledTagCategories, standardTags } from '@/ledger/tag-presets'
import {
  enqueueCategoryTagChange,
  flushCategoryTagQueue,
  queueCategoryTagReset,
  readCategoryTagQueue,
  type TagChange,
} from './tag-queue'

// Short labels that each category offers: the person's own ones first, the newest at the front, then the standard ones.

/** By category. */
type OwnTags = ReadonlyMap<string, readonly string[]>

const MEALS = '餐饮'

const customCategoryTags = live(() => [...readOwnTags()])

/** Sends the changes that wait, now and whenever the server can be reached again. */
export function followTagChanges({ on }: Disposables) {
  for (const event of ['online', 'sync:completed']) on(window, event, flushQuietly)
  flushQuietly()
}

export const getCategoryTags = (category = '') => offered(category.trim(), new Map(customCategoryTags.value))

export const addCategoryTag = (category: string, tag: string) => changeTag(category, tag, false)

/** Takes away one of the person's own tags; standard ones stay. */
export const removeCategoryTag = (category: string, tag: string) => changeTag(category, tag, true)

/** What a record of the category bears, the category offers from now on. */
export function offerTags(category: string, tags: string[]) {
  const offered = getCategoryTags(category)
  for (const tag of tags) if (!offered.includes(tag)) addCategoryTag(category, tag).catch(() => {})
}

/** Takes in the tags that other devices have added. What the device has stays, also when the server can't be asked. */
export async function pullCategoryTags() {
  try {
    const identity = captureIdentity()
    await flushCategoryTagQueue()
    const before = localStorage.getItem(customTagsKey())
    const answer = await fetchAllTags()
    // An answer from before the last change would undo it.
    if (!isIdentityCurrent(identity) || localStorage.getItem(customTagsKey()) !== before) return
    const waiting = readCategoryTagQueue()
    if (!waiting.some(({ reset }) => reset)) keep(withServerTags(readOwnTags(), answer, waiting))
  } catch {
    // Offline, say. The next opening of a record asks again.
  }
}

/** Back to the standard tags in every category. */
export async function resetCategoryTags() {
  const identity = captureIdentity()
  await queueCategoryTagReset()
  if (!isIdentityCurrent(identity)) throw new Failure('账本已切换，重置操作已保留在原账本')
  keep(new Map())
  announce('cq:tags-updated', { reset: true })
  flushQuietly()
}

/** Gives what the category offers afterwards. */
async function changeTag(category: string, text: string, remove: boolean): Promise<string[]> {
  const identity = captureIdentity()
  const name = category.trim()
  const tag = cleanTag(text)
  if (!name || !tag) return getCategoryTags(name)
  await enqueueCategoryTagChange(name, tag, remove)
  if (!isIdentityCurrent(identity)) {
    throw new Failure(remove ? '账本已切换，标签操作已保留在原账本' : '账本已切换，标签已保留在原账本')
  }
  const tags = withChange(readOwnTags(), { category: name, tag, remove })
  keep(tags)
  announce('cq:tags-updated', { category: name, [remove ? 'removed' : 'tag']: tag })
  flushQuietly()
  return offered(name, tags)
}

const offered = (category: string, own: OwnTags) => [
  ...new Set([...(own.get(category) ?? []), ...standardTags(category)]),
]

/** What is stored, with the changes that wait: another page may have queued them and not stored yet. */
function readOwnTags(): OwnTags {
  try {
    const stored = new Map(Object.entries(readCopy<CategoryTags>(customTagsKey()) ?? {}))
    return readCategoryTagQueue().reduce(withChange, moveMisfiledTags(stored))
  } catch {
    return new Map()
  }
}

const keep = (tags: OwnTags) => writeCopy(customTagsKey(), Object.fromEntries(tags))

function withChange(tags: OwnTags, { category, tag, remove, reset }: Omit<TagChange, 'token'>): OwnTags {
  if (reset) return new Map()
  const own = tags.get(category) ?? []
  if (own.includes(tag) !== remove) return tags
  const changed = remove ? own.filter((other) => other !== tag) : [tag, ...own]
  return new Map(tags).set(category, changed)
}

function withServerTags(own: OwnTags, answer: CategoryTags, waiting: TagChange[]): OwnTags {
  const merged = new Map(own)
  for (const [category, tags] of Object.entries(answer ?? {})) {
    if (!Array.isArray(tags)) continue
    const removed = waiting.filter((change) => change.remove && change.category === category)
    const unwanted = new Set([...removed.map(({ tag }) => tag), ...(categoryTagPresets.get(category) ?? [])])
    const texts = tags.filter((tag) => typeof tag === 'string').map(cleanTag)
    const added = texts.filter((tag) => tag && !unwanted.has(tag))
    if (added.length) merged.set(category, [...new Set([...(own.get(category) ?? []), ...added])])
  }
  return merged
}

/** Tags that were collected under meals go to the category that they belong to. */
function moveMisfiledTags(tags: OwnTags): OwnTags {
  const meals = tags.get(MEALS) ?? []
  const misfiled = meals.filter((tag) => misfiledTagCategories.has(tag))
  if (!misfiled.length) return tags
  const staying = meals.filter((tag) => !misfiled.includes(tag))
  return misfiled
    .map((tag) => ({ category: misfiledTagCategories.get(tag)!, tag, remove: false }))
    .reduce(withChange, new Map(tags).set(MEALS, staying) as OwnTags)
}

const flushQuietly = () => void flushCategoryTagQueue().catch(() => {})

const customTagsKey = () => `cq_custom_category_tags:u:${getUserKey()}:b:${getActiveBookId()}`
