import { getUserKey } from '@/platform/app-storage'
import { getActiveBookId } from '@/storage/active-book'

/** The storage key of what belongs to the present user, and usually to the active book. */
export function scopedStorageKey(base: string, withBook = true): string {
  const userKey = `${base}:u:${getUserKey()}`
  return withBook ? `${userKey}:b:${getActiveBookId() || 'unresolved'}` : userKey
}

/** Removes whatever this device keeps beside the ledger for the present user and one book. */
export function removeCopiesOf(bookId: string) {
  const userId = getUserKey()
  const belongs = (key: string) => key.split(':').includes(bookId) && key.includes(userId)
  for (const key of Object.keys(localStorage).filter(belongs)) localStorage.removeItem(key)
}
