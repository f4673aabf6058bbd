import { codeOf } from '@/base/failure'
import { readCopy, writeCopy } from '@/link/copies/local-copies'
import { scopedStorageKey } from '@/link/copies/scoped-keys'
import { hasStoredUser } from '@/link/login/credentials'
import { applySkin, saveSkinTheme } from '@/link/preferences/skin-requests'
import { NOT_FOUND, REFUSED } from '@/link/requests/api-errors'
import { getUserKey } from '@/platform/app-storage'

// What a person has chosen is kept for them until the server has taken it, also when the page is closed before.

const choiceKey = () => scopedStorageKey('cq_skin_to_send', false)

export const choiceToSend = () => readCopy<string>(choiceKey())

export function keepChoiceToSend(skin: string) {
  if (hasStoredUser()) writeCopy(choiceKey(), skin)
}

export const forgetChoice = () => localStorage.removeItem(choiceKey())

/** Fails when the server refuses the skin, and would again. */
export async function sendChoice() {
  const [key, skin] = [choiceKey(), choiceToSend()]
  // Another one may have been chosen meanwhile, or somebody else have signed in.
  const isWanted = () => readCopy(key) === skin
  try {
    if (skin && (await isTaken(skin)) && isWanted()) localStorage.removeItem(key)
  } catch (refusal) {
    if (isWanted() && key === choiceKey()) throw refusal
  }
}

export const isRefusal = (error: unknown) => [REFUSED, NOT_FOUND].includes(codeOf(error) ?? '')

async function isTaken(skin: string): Promise<boolean> {
  const user = getUserKey()
  try {
    await applySkin(skin)
    return true
  } catch (error) {
    if (isRefusal(error)) throw error
    console.warn('Failed to apply skin on server, fallback to updateSkinTheme:', error)
    // Whoever has signed in meanwhile has a skin of their own.
    return user === getUserKey() && saveSkinTheme(skin).catch(() => false)
  }
}
