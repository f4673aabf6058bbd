import { Failure } from '@/ledger/failure'
import { getAuthToken } from '@/link/login/credentials'
import { applySkin, saveSkinTheme } from '@/link/requests/endpoints'
import { fetchPreferences } from '@/link/preferences/preferences'
import { getUserKey } from '@/platform/app-storage'
import { androidBridge, askShell } from '@/platform/bridges'
import { announce, listen } from '@/platform/events'
import { remember } from '@/platform/remember'
import { builtinSkins, clearCustomSkins, DEFAULT_SKIN, resolveSkin } from '@/ui/skins/skins'
import { currentSkinId, currentTheme, wearSkin } from '@/ui/skins/worn-skin'

const DEVICE_KEYS = ['cq_skin_theme', 'cq_custom_theme']
/** What the server says for people who never chose a skin. */
const NO_CHOICE = ['', 'default', 'purple']

/** Rises with every change of the skin: whatever waited meanwhile comes too late. */
let generation = 0
/** While the server is being told of a choice, what it says is the choice before. */
let choicesUnderWay = 0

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
  wearSkin(rememberedSkin())
  const stops = [
    listen('skin:changed', ({ detail }) => followAnnouncedSkin(detail?.skinTheme)),
    listen('custom-theme-changed', ({ detail }) => followAnnouncedSkin(detail)),
    listen('auth:login-success', showSkinOfUser),
    listen('auth:logout', returnToDefaultSkin),
  ]
  return () => stops.forEach((stop) => stop())
}

/** The person's own choice: it holds here at once, and the server is told. */
export async function selectSkin(id: string) {
  if (!isAvailable(id)) throw new Failure('皮肤未安装或账号已切换')
  applySkinLocally(id)
  choicesUnderWay++
  try {
    await applySkin(id)
  } catch (error) {
    console.warn('Failed to apply skin on server, fallback to updateSkinTheme:', error)
    await saveSkinTheme(id).catch(() => {})
  } finally {
    choicesUnderWay--
  }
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

/** Takes over the skin that the person chose on another device. */
export async function syncSkinWithCloud() {
  if (!getAuthToken() || choicesUnderWay) return
  const [user, began] = [getUserKey(), generation]
  try {
    const choice = (await fetchPreferences()).skin_theme ?? ''
    if (user !== getUserKey() || began !== generation) return
    if (NO_CHOICE.includes(choice) || !isAvailable(choice)) return
    if (resolveSkin(choice).id !== currentSkinId.value) applySkinLocally(choice)
  } catch (error) {
    console.debug('syncSkinWithCloud skipped:', error)
  }
}

/** Another part of the page has chosen and stored a skin. */
function followAnnouncedSkin(id: unknown) {
  if (typeof id === 'string' && id && id !== currentSkinId.value && isAvailable(id)) change(id)
}

function showSkinOfUser() {
  clearCustomSkins()
  change(localStorage.getItem(selectionKey()) || DEFAULT_SKIN)
  void syncSkinWithCloud()
}

function returnToDefaultSkin() {
  clearCustomSkins()
  applySkinLocally(DEFAULT_SKIN)
}

function change(id: string) {
  generation++
  wearSkin(resolveSkin(id).id)
}

function rememberedSkin() {
  return (
    localStorage.getItem(selectionKey()) ||
    askShell(() => androidBridge()?.getNativeSkin?.())?.trim() ||
    DEVICE_KEYS.map((key) => localStorage.getItem(key)).find(Boolean) ||
    DEFAULT_SKIN
  )
}

const selectionKey = () => `cq_skin_selection:${getUserKey()}`

/** A skin from a package has to be installed before it can be shown, and nothing installs packages yet. */
const isAvailable = (id: string) => !/^(usr|local)_/.test(id)
