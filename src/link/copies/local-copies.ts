import type { KeyValueStorage } from '@/platform/app-storage'
import { tellChange } from '@/storage/live'
import { makingRoom } from './making-room'

// Copies of server data in local storage, as JSON.

/** What is stored under the key, or nothing when it is missing or damaged. */
export function readCopy<T>(key: string, storage: KeyValueStorage = localStorage): T | undefined {
  try {
    return JSON.parse(storage.getItem(key) ?? 'null') ?? undefined
  } catch {
    return undefined
  }
}

/** Like `readCopy`, for lists: anything else than a list counts as missing, and so does an entry without an id. */
export function readCopiedList<T extends { id: string }>(
  key: string,
  storage?: KeyValueStorage,
): T[] | undefined {
  const list = readCopy<T[]>(key, storage)
  return Array.isArray(list) ? list.filter((entry) => entry?.id) : undefined
}

/**
 * Most answers of the server are the ones known already: then no screen has to look again. `newsOf` gives the part of the
 * text that a screen could show. A copy that finds no room is done without: the server has the data.
 */
export function writeCopy(key: string, value: unknown, newsOf = (text: string) => text) {
  try {
    const text = JSON.stringify(value)
    const former = localStorage.getItem(key) ?? ''
    if (text === former) return
    makingRoom(() => localStorage.setItem(key, text))
    if (newsOf(text) !== newsOf(former)) tellChange()
  } catch (error) {
    console.warn('[Link] 本机存储已满，未保留离线副本:', key, error)
  }
}
