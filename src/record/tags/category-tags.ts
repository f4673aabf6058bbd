import { Failure } from '@/ledger/failure'
import { shallowRef } from 'vue'
import { cleanTag } from '@/ledger/tags'
import { askServer, get } from '@/link/requests/ask-server'
import { bookFetch } from '@/link/requests/book-fetch'
import { getUserKey } from '@/platform/app-storage'
import { createDisposables } from '@/platform/disposables'
import { announce } from '@/platform/events'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { categoryTagPresets, misfiledTagCategories, standardTags } from './tag-presets'
import {
  enqueueCategoryTagChange,
  flushCategoryTagQueue,
  queueCategoryTagReset,
  readCategoryTagQueue,
  type TagChange,
} from './tag-queue'

// Short labels that each category offers: the person's own ones first, the newest at the front, then the standard ones.

type OwnTags = ReadonlyMap<string, readonly string[]>

const MEALS = '餐饮'

/** By category, of the present user and book. */
const customCategoryTags = shallowRef<OwnTags>(new Map())

const fetchAllTags = () => askServer(bookFetch, get('/api/categories/tags/all'), '获取标签失败')

/** Reads the tags of whoever uses the device, now and after each change of user or book. The result ends it. */
export function installCategoryTags(): () => void {
  const { on, dispose } = createDisposables()
  loadCustomTags()
  for (const event of ['sync:book_changed', 'auth:login', 'auth:logout']) on(window, event, loadCustomTags)
  on(window, 'storage', ({ key }: StorageEvent) => {
    if (key === customTagsKey()) loadCustomTags()
  })
  for (const event of ['online', 'sync:completed']) on(window, event, flushQuietly)
  return dispose
}

export function getCategoryTags(category = ''): string[] {
  const name = category.trim()
  const own = customCategoryTags.value.get(name) ?? []
  return [...new Set([...own, ...standardTags(name)])]
}

/** Gives the tags that the category offers then. */
export const addCategoryTag = (category: string, tag: string) => changeTag(category, tag, false)

/** Takes away one of the person's own tags; standard ones stay. Gives the tags that the category offers then. */
export const removeCategoryTag = (category: string, tag: string) => changeTag(category, tag, true)

/** Takes in the tags that other devices have added. What the device has stays, also when the server can't be asked. */
export async function pullCategoryTags() {
  try {
    const identity = captureIdentity()
    await flushCategoryTagQueue()
    const before = customCategoryTags.value
    const answer = await fetchAllTags()
    // An answer from before the last change would undo it.
    if (!isIdentityCurrent(identity) || customCategoryTags.value !== before) return
    const waiting = readCategoryTagQueue()
    if (!waiting.some(({ reset }) => reset)) keep(moveMisfiledTags(withServerTags(before, answer, waiting)))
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

async function changeTag(category: string, text: string, remove: boolean): Promise<string[]> {
  const identity = captureIdentity()
  const name = category.trim()
  const tag = cleanTag(text)
  if (name && tag) {
    await enqueueCategoryTagChange(name, tag, remove)
    if (!isIdentityCurrent(identity)) {
      throw new Failure(remove ? '账本已切换，标签操作已保留在原账本' : '账本已切换，标签已保留在原账本')
    }
    keep(withChange(customCategoryTags.value, { category: name, tag, remove }))
    announce('cq:tags-updated', { category: name, [remove ? 'removed' : 'tag']: tag })
    flushQuietly()
  }
  return getCategoryTags(name)
}

function loadCustomTags() {
  try {
    const stored: OwnTags = new Map(Object.entries(JSON.parse(localStorage.getItem(customTagsKey()) ?? '{}')))
    keep(moveMisfiledTags(stored))
    // Also what another page has queued but not stored yet.
    customCategoryTags.value = readCategoryTagQueue().reduce(withChange, customCategoryTags.value)
  } catch {
    customCategoryTags.value = new Map()
  }
}

function keep(tags: OwnTags) {
  customCategoryTags.value = tags
  try {
    localStorage.setItem(customTagsKey(), JSON.stringify(Object.fromEntries(tags)))
  } catch {
    // The storage is full. What the server doesn't know yet comes back from the queue, the rest from the server.
  }
}

function withChange(tags: OwnTags, { category, tag, remove, reset }: Omit<TagChange, 'token'>): OwnTags {
  if (reset) return new Map()
  const own = tags.get(category) ?? []
  if (own.includes(tag) !== remove) return tags
  const changed = remove ? own.filter((other) => other !== tag) : [tag, ...own]
  return new Map(tags).set(category, changed)
}

function withServerTags(own: OwnTags, answer: unknown, waiting: TagChange[]): OwnTags {
  const merged = new Map(own)
  for (const [category, tags] of Object.entries(answer ?? {})) {
    if (!Array.isArray(tags)) continue
    const removed = waiting.filter((change) => change.remove && change.category === category)
    const unwanted = new Set([...removed.map(({ tag }) => tag), ...(categoryTagPresets.get(category) ?? [])])
    const offered = tags.filter((tag) => typeof tag === 'string').map(cleanTag)
    const added = offered.filter((tag) => tag && !unwanted.has(tag))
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
