// The cached views (see `view-cache.ts`) are what this device can spare: when its storage is full, they make room.

export const VIEW_KEYS = 'cq_view_v1:'

/** Runs a write to local storage, a second time without the cached views when the first finds no room. */
export function makingRoom(write: () => void) {
  try {
    write()
  } catch {
    for (const key of storedKeys(VIEW_KEYS)) localStorage.removeItem(key)
    write()
  }
}

export const storedKeys = (prefix: string) =>
  Object.keys(localStorage).filter((key) => key.startsWith(prefix))
