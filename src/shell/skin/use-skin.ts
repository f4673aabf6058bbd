import { Failure, sentenceOf } from '@/base/failure'
import { builtinSkins, DEFAULT_SKIN, isSkinChosen } from '@/ledger/skins/catalogue'
import { getAuthToken } from '@/link/login/credentials'
import { askForPreferences } from '@/link/preferences/preferences'
import { coalesceRuns } from '@/link/sync/sync-timing'
import { getUserKey } from '@/platform/app-storage'
import { androidBridge, askShell } from '@/platform/bridges'
import { announce, listen } from '@/platform/events'
import { remember } from '@/platform/remember'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { clearCustomSkins, resolveSkin } from '@/ui/skins/skins'
import { currentSkinId, currentTheme, wearSkin } from '@/ui/skins/worn-skin'
import { choiceToSend, forgetChoice, isRefusal, keepChoiceToSend, sendChoice } from './skin-choice'

const DEVICE_KEYS = ['cq_skin_theme', 'cq_custom_theme']

/** Rises with every change of the skin: whatever waited meanwhile comes too late. */
let generation = 0
/** Whom the skin was put on for. Right after a login that may still be somebody else. */
let wearer = ''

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
  wearSkin(rememberedSkin())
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
  if (!isAvailable(id)) throw new Failure('皮肤未安装或账号已切换')
  choose(id)
  await syncSkinWithCloud()
}

function choose(id: string) {
  keepChoiceToSend(resolveSkin(id).id)
  applySkinLocally(id)
}

export function applySkinLocally(id: string) {
  if (!id) return
  change(id)
  const skinTheme = currentSkinId.value
  for (const key of [...DEVICE_KEYS, selectionKey()]) remember(key, skinTheme)
  askShell(() => androidBridge()?.saveNativeSkin?.(skinTheme))
  announce('skin:changed', { skinTheme })
  announce('custom-theme-changed', skinTheme)
}

/** Tells the server what the person chose here, or takes over what they chose on another device. */
export const syncSkinWithCloud = coalesceRuns(async () => {
  if (!getAuthToken()) return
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
  const [user, began] = [getUserKey(), generation]
  const preferences = await askForPreferences()
  if (!preferences || user !== getUserKey() || began !== generation) return
  const choice = preferences.skin_theme
  if (!isSkinChosen(choice)) {
    if (wearer === user) adoptSkinOfShell()
  } else if (isAvailable(choice) && resolveSkin(choice).id !== currentSkinId.value) {
    applySkinLocally(choice)
  }
}

/** What somebody chose here is not theirs to wear. Until the server has said what is, the choice stands. */
async function returnToServersSkin(reason: string) {
  const refused = choiceToSend()
  const preferences = refused && (await askForPreferences())
  if (!preferences || choiceToSend() !== refused) return
  forgetChoice()
  applySkinLocally(isSkinChosen(preferences.skin_theme) ? preferences.skin_theme : DEFAULT_SKIN)
  void showAppAlert(reason, '已换回原来的装扮', '🎨')
}

/** Whoever chose a skin in an older shell brings it along. */
function adoptSkinOfShell() {
  const skin = skinOfShell()
  if (skin && isAvailable(skin) && resolveSkin(skin).id !== DEFAULT_SKIN) choose(skin)
}

/** Another part of the page has chosen and stored a skin. */
function followAnnouncedSkin(id: unknown) {
  if (typeof id === 'string' && id && id !== currentSkinId.value && isAvailable(id)) change(id)
}

function showSkinOfUser() {
  clearCustomSkins()
  applySkinLocally(localStorage.getItem(selectionKey()) || DEFAULT_SKIN)
  void syncSkinWithCloud()
}

function returnToDefaultSkin() {
  clearCustomSkins()
  applySkinLocally(DEFAULT_SKIN)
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

/** A skin from a package has to be installed before it can be shown, and nothing installs packages yet. */
const isAvailable = (id: string) => !/^(usr|local)_/.test(id)
