import { getUserKey } from '@/platform/app-storage'
import { getActiveBookId } from '@/storage/active-book'

/** The storage key of what belongs to the present user, and usually to the active book. */
export function scopedStorageKey(base: string, withBook = true): string {
  const userKey = `${base}:u:${getUserKey()}`
  return withBook ? `${userKey}:b:${getActiveBookId() || 'unresolved'}` : userKey
}
