import { Failure, sentenceOf } from '@/base/failure'
import { builtinSkins, DEFAULT_SKIN, isSkinChosen } from '@/ledger/skins/catalogue'
import { getAuthToken } from '@/link/login/credentials'
import { askForPreferences } from '@/link/preferences/preferences'
import { coalesceRuns } from '@/link/sync/sync-timing'
import { getUserKey } from '@/platform/app-storage'
import { androidBridge, askShell } from '@/platform/bridges'
import { announce, listen } from '@/platform/events'
import { remember } from '@/platform/remember'
import { IS_ADMIN_CONSOLE } from '@/platform/run-mode'
import { dialogClosed, showAppAlert } from '@/ui/dialogs/dialogs'
import { clearCustomSkins, resolveSkin } from '@/ui/skins/skins'
import { currentSkinId, currentTheme, wearSkin } from '@/ui/skins/worn-skin'
import { openSkinLibrary } from '../errands'
import { choiceToSend, forgetChoice, isRefusal, keepChoiceToSend, sendChoice } from './skin-choice'

const DEVICE_KEYS = ['cq_skin_theme', 'cq_custom_theme']

/** Rises with every change of the skin: whatever waited meanwhile comes too late. */
let generation = 0
/** Whom the skin was put on for. Right after a login that may still be somebody else. */
let wearer = ''
/** What the person here has chosen last. It may still be on its way. */
let wanted = ''

export function useSkin() {
  return {
    themes: builtinSkins,
    currentSkinId,
    currentTheme,
    selectSkin,
    applySkinLocally,
    syncSkinWithCloud,
  }
}

/** Shows the skin last chosen on this device, and from then on follows sign-in and sign-out. */
export function installSkin() {
  wearer = getUserKey()
  const skin = rememberedSkin()
  if (isFromPackage(skin)) void wearAgain(skin)
  else wearSkin(skin)
  const stops = [
    listen('visibilitychange', () => document.visibilityState === 'visible' && syncSkinWithCloud()),
    listen('skin:changed', ({ detail }) => followAnnouncedSkin(detail?.skinTheme)),
    listen('custom-theme-changed', ({ detail }) => followAnnouncedSkin(detail)),
    listen('auth:login-success', showSkinOfUser),
    listen('auth:logout', returnToDefaultSkin),
  ]
  return () => stops.forEach((stop) => stop())
}

/** The person's own choice: it holds here at once, and the server is told as soon as it can be. */
export async function selectSkin(id: string) {
  wanted = id
  if (isFromPackage(id)) {
    const user = getUserKey()
    if (!(await isInstalled(id)) || user !== getUserKey()) throw new Failure('皮肤未安装或账号已切换')
    if (wanted !== id) return
  }
  choose(id)
  await syncSkinWithCloud()
}

function choose(id: string) {
  if (!isFromFile(id)) keepChoiceToSend(resolveSkin(id).id)
  else if (!IS_ADMIN_CONSOLE) forgetChoice()
  applySkinLocally(id)
}

export function applySkinLocally(id: string) {
  // The console wears none, and what is stored here belongs to the family's application in the same browser.
  if (!id || IS_ADMIN_CONSOLE) return
  change(id)
  const skinTheme = currentSkinId.value
  for (const key of [...DEVICE_KEYS, selectionKey()]) remember(key, skinTheme)
  askShell(() => androidBridge()?.saveNativeSkin?.(skinTheme))
  announce('skin:changed', { skinTheme })
  announce('custom-theme-changed', skinTheme)
}

/** Tells the server what the person chose here, or takes over what they chose on another device. */
export const syncSkinWithCloud = coalesceRuns(async () => {
  if (!getAuthToken() || isFromFile(localStorage.getItem(selectionKey()))) return
  try {
    // Of a choice that it has not taken yet the server knows nothing: what it says is older.
    if (!choiceToSend()) await adoptChoice()
    await sendChoice()
  } catch (error) {
    if (isRefusal(error)) return returnToServersSkin(sentenceOf(error))
    console.debug('syncSkinWithCloud skipped:', error)
  }
})

async function adoptChoice() {
  const isUnchanged = noteMoment()
  const preferences = await askForPreferences()
  if (!preferences || !isUnchanged()) return
  const choice = preferences.skin_theme
  if (!isSkinChosen(choice)) {
    if (wearer === getUserKey()) adoptSkinOfShell()
  } else if (!isWorn(choice) && (await isInstalled(choice)) && isUnchanged()) {
    applySkinLocally(choice)
  }
}

/** What somebody chose here is not theirs to wear. Until the server has said what is, the choice stands. */
async function returnToServersSkin(reason: string) {
  const refused = choiceToSend()
  const preferences = refused && (await askForPreferences())
  if (!preferences || choiceToSend() !== refused) return
  forgetChoice()
  void wearAgain(isSkinChosen(preferences.skin_theme) ? preferences.skin_theme : DEFAULT_SKIN)
  // Whoever has just paid for it reads that first.
  void dialogClosed().then(() => showAppAlert(reason, '已换回原来的装扮', '🎨'))
}

/** Whoever chose a skin in an older shell brings it along. */
function adoptSkinOfShell() {
  const skin = skinOfShell()
  if (skin && resolveSkin(skin).id !== DEFAULT_SKIN) choose(skin)
}

/** Another part of the page has chosen and stored a skin. */
async function followAnnouncedSkin(id: unknown) {
  if (typeof id !== 'string' || !id || id === currentSkinId.value) return
  const isUnchanged = noteMoment()
  const isHere = await isInstalled(id).catch(() => false)
  if (isHere && isUnchanged()) change(id)
}

function showSkinOfUser() {
  clearCustomSkins()
  void wearAgain(localStorage.getItem(selectionKey()) || DEFAULT_SKIN)
  void syncSkinWithCloud()
}

function returnToDefaultSkin() {
  clearCustomSkins()
  applySkinLocally(DEFAULT_SKIN)
}

/** Puts on what was chosen before. A skin from a package is checked first, and the default one shows until then. */
async function wearAgain(id: string) {
  if (!isFromPackage(id)) return applySkinLocally(id)
  change(DEFAULT_SKIN)
  const isUnchanged = noteMoment()
  try {
    const skin = (await isInstalled(id)) ? id : DEFAULT_SKIN
    if (isUnchanged()) applySkinLocally(skin)
  } catch (error) {
    // It stays chosen: the next start may find it.
    console.warn('The chosen skin can not be shown:', error)
  }
}

/** Skins from packages are checked before each use, and fetched if need be. */
async function isInstalled(id: string): Promise<boolean> {
  if (!isFromPackage(id)) return true
  const library = await openSkinLibrary()
  return library.ensureRemoteSkin(id)
}

/** Tells later on whether the same person still wears the same skin. */
function noteMoment() {
  const [user, began] = [getUserKey(), generation]
  return () => user === getUserKey() && began === generation
}

function change(id: string) {
  generation++
  wearer = getUserKey()
  wearSkin(resolveSkin(id).id)
}

function rememberedSkin() {
  return (
    localStorage.getItem(selectionKey()) ||
    skinOfShell() ||
    DEVICE_KEYS.map((key) => localStorage.getItem(key)).find(Boolean) ||
    DEFAULT_SKIN
  )
}

const skinOfShell = () => askShell(() => androidBridge()?.getNativeSkin?.()?.trim())
const selectionKey = () => `cq_skin_selection:${getUserKey()}`

const isFromPackage = (id: string) => /^(usr|local)_/.test(id)
/** It is nowhere but on this device: the server hears nothing of it, and the others keep what they have. */
const isFromFile = (id: string | null) => Boolean(id?.startsWith('local_'))
const isWorn = (id: string) => (isFromPackage(id) ? id : resolveSkin(id).id) === currentSkinId.value
