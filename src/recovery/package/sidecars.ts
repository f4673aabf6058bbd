import { compareTexts } from '@/base/compare-texts'
import { activeBookKey } from '@/platform/app-storage'
import type { RecoveryPackage, Sidecar } from './recovery-package'

const OF_BOOKS = [
  'cq_cached_accounts',
  'cq_cached_categories_ALL',
  'cq_cached_categories_EXPENSE',
  'cq_cached_categories_INCOME',
  'cq_scheduled_plans',
  'cq_user_preferences',
  'cq_book_currency',
]

/** The settings of a user that stand beside the ledger and go with it. */
export const captureRecoverySidecars = (userId: string): Sidecar[] =>
  Object.keys(localStorage)
    .filter((key) => isSidecarOf(userId, key))
    .sort(compareTexts)
    .map((key) => ({ key, value: withoutProofs(localStorage.getItem(key)!) }))

/** Whoever finds the file can't go on in the name of its owner. */
const withoutProofs = (value: string) => value.replace(/,"proof":"[^"]*"/g, '')

export function isSidecarOf(userId: string, key: string): boolean {
  if (key === `cq_cached_books:u:${userId}` || key === activeBookKey(userId)) return true
  return OF_BOOKS.some((name) => {
    const family = `${name}:u:${userId}:b:`
    return key.startsWith(family) && key !== family
  })
}

/** A list that a package has among its settings, of the user or of one book. What can't be read counts as none. */
export function listInSidecars<Item>(
  { user_key, sidecars }: Pick<RecoveryPackage, 'user_key' | 'sidecars'>,
  name: string,
  bookId?: string,
): Item[] {
  const place = `${name}:u:${user_key}${bookId ? `:b:${bookId}` : ''}`
  try {
    const list: unknown = JSON.parse(sidecars.find(({ key }) => key === place)?.value ?? '')
    return Array.isArray(list) ? list : []
  } catch {
    return []
  }
}
