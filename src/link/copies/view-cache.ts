import { storedUserId } from '@/platform/app-storage'
import { getActiveBookId } from '@/storage/active-book'
import { readCopy, writeCopy } from './local-copies'
import { VIEW_KEYS, storedKeys } from './making-room'

// What the server showed last, for the time without a network.

interface ViewCacheEntry {
  version: 1
  updatedAt: number
  data: unknown
}

const MOST_VIEWS = 40

export function readViewCache<T>(name: string, isValid: (data: any) => boolean): T | undefined {
  const views = viewsOfBook()
  const entry = views ? readCopy<ViewCacheEntry>(views + name) : undefined
  return entry?.version === 1 && isValid(entry.data) ? (entry.data as T) : undefined
}

export function writeViewCache(name: string, data: unknown) {
  const views = viewsOfBook()
  if (!views) return
  const entry: ViewCacheEntry = { version: 1, updatedAt: Date.now(), data }
  writeCopy(views + name, entry, (text) => text.slice(text.indexOf('"data"')))
  dropOldest(views)
}

/** When the server showed it, in milliseconds; 0 for what it never did. */
export function viewCacheTime(name: string): number {
  const views = viewsOfBook()
  return views ? savedAt(views + name) : 0
}

function viewsOfBook(): string | undefined {
  const userId = storedUserId()
  const bookId = getActiveBookId()
  return userId && bookId ? `${VIEW_KEYS}u:${userId}:b:${bookId}:` : undefined
}

function dropOldest(views: string) {
  const keys = storedKeys(views)
  if (keys.length <= MOST_VIEWS) return
  const newestFirst = keys.map((key) => ({ key, time: savedAt(key) })).sort((a, b) => b.time - a.time)
  for (const { key } of newestFirst.slice(MOST_VIEWS)) localStorage.removeItem(key)
}

/** The time stands at the head of the text, so a large view needs no parsing. */
const savedAt = (key: string) => Number(/"updatedAt":(\d+)/.exec(localStorage.getItem(key) ?? '')?.[1] ?? 0)
