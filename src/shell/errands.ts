import type { Disposables } from '@/platform/disposables'
import { defineLazyHelper, loadHelper } from './lazy-screen'

// What the application has other rooms do while none of their screens is open, and nothing else. Their files are loaded
// for it: nobody waits for them with the first page.

export async function syncBadgesWithCloud() {
  // Without a network the file may be missing, and there is nobody to sync with.
  const badges = await import('@/profile/badges/slot-sync').catch(() => undefined)
  await badges?.syncBadgesWithCloud()
}

/** Asks for the categories and accounts of the open book. */
export async function loadChoices() {
  const choices = await import('@/record/pickers/use-choices').catch(() => undefined)
  await choices?.loadChoices()
}

/** Sends the quick tags that were changed without a network. */
export const followTagChanges = async (scope: Disposables) =>
  (await loadHelper(() => import('@/record/tags/category-tags'), 'followTagChanges'))(scope)

/** Whether encrypted drafts of somebody wait on this device. */
export const hasDraftsToSend = async (userId: string) =>
  (await import('@/books/encrypted/key-database')).openKeyDatabase(userId).hasPending()

/** The skins from packages that are kept on this device. */
export const openSkinLibrary = () => import('@/skins/library/skin-library')

/** Makes records of payments that the phone has seen, and asks about those that are unclear. */
export const AutomaticCapture = defineLazyHelper(() => import('@/capture/AutomaticCapture.vue'))
