import { IS_ADMIN_CONSOLE, WEB_ENTRY_ID } from './run-mode'

export interface KeyValueStorage {
  getItem(key: string): string | null
  setItem(key: string, value: string): void
  removeItem(key: string): void
}

/**
 * In the operators' console, and on the private page for borrowed browsers, closing the page signs out. Whoever uses that
 * browser every day stays signed in on their own page.
 */
export const livesInPageOnly = IS_ADMIN_CONSOLE || Boolean(WEB_ENTRY_ID)

/** Holds the sign-in state. */
export const appStorage: KeyValueStorage = livesInPageOnly ? memoryStorage() : localStorage

function memoryStorage(): KeyValueStorage {
  const values = new Map<string, string>()
  return {
    getItem: (key) => values.get(key) ?? null,
    setItem: (key, value) => void values.set(key, value),
    removeItem: (key) => void values.delete(key),
  }
}

/** The id of the user signed in on this device, or the empty text. */
export function storedUserId(): string {
  if (!appStorage.getItem('cq_token')) return ''
  try {
    return String(JSON.parse(appStorage.getItem('cq_user') ?? '{}')?.id ?? '')
  } catch {
    return ''
  }
}

/** The signed-in user's id, or `guest`: the name under which per-user things are kept on the device. */
export const getUserKey = () => storedUserId() || 'guest'

/** Where the book stands that a person has open on this device. */
export const activeBookKey = (userId: string) => `cq_active_book_${userId}`
