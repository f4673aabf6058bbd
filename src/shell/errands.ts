import { defineLazyHelper } from './lazy-screen'

// What the application has other rooms do while none of their screens is open, and nothing else. Their files are loaded
// for it: nobody waits for them with the first page.

export async function syncBadgesWithCloud() {
  // Without a network the file may be missing, and there is nobody to sync with.
  const badges = await import('@/profile/badges/slot-sync').catch(() => undefined)
  await badges?.syncBadgesWithCloud()
}

/** Makes records of payments that the phone has seen, and asks about those that are unclear. */
export const AutomaticCapture = defineLazyHelper(() => import('@/capture/AutomaticCapture.vue'))
