import { ref } from 'vue'
import { Failure } from '@/base/failure'
import { DEFAULT_SKIN, findBuiltinSkin, type SkinTheme } from '@/ledger/skins/catalogue'

const CUSTOM_ID = /^(usr_[0-9a-f]{32}|local_[0-9a-f]{24})$/

const customSkins = new Map<string, SkinTheme>()

/** Rises whenever a user-made skin comes or goes: what is computed from skins reads it. */
export const customSkinVersion = ref(0)

/** The skin for any id ever stored: a former name, a user-made skin, or one that this device doesn't have. */
export function resolveSkin(id: string): SkinTheme {
  return customSkins.get(id) ?? findBuiltinSkin(id) ?? findBuiltinSkin(DEFAULT_SKIN)!
}

/** Of a skin from a file, or of one that somebody has published. */
export const isCustomSkinId = (id: string) => CUSTOM_ID.test(id)

export function registerCustomSkin(skin: SkinTheme) {
  if (!isCustomSkinId(skin.id)) throw new Failure('自制皮肤标识无效')
  customSkins.set(skin.id, skin)
  customSkinVersion.value++
}

export function clearCustomSkins() {
  customSkins.clear()
  customSkinVersion.value++
}

/** Gives every screen the skin's colours, as style variables of the page. */
export function applySkinToDocument(skin: SkinTheme) {
  if (typeof document === 'undefined') return
  const root = document.documentElement
  root.dataset.skin = skin.id
  for (const [name, value] of Object.entries(styleVariables(skin)))
    root.style.setProperty(`--cq-${name}`, value)
}

function styleVariables(skin: SkinTheme): Record<string, string> {
  return {
    'header-bg': skin.headerBg,
    'header-bg-image': picture(skin.headerBgImage),
    // An empty value takes the variable away.
    'header-veil': skin.headerVeil ?? '',
    'header-text': skin.headerText,
    'header-subtext': skin.headerSubText,
    'dialog-header-bg': '#5D4777',
    'dialog-header-text': '#ffffff',
    'dialog-header-subtext': '#f3e8ff',
    'dialog-header-overlay': 'transparent',
    'dialog-header-control-bg': 'transparent',
    'dialog-header-control-border': 'transparent',
    accent: skin.accent,
    'accent-text': skin.accentText,
    'header-accent': skin.headerAccent ?? skin.accent,
    'header-asset-accent': skin.headerAssetAccent ?? skin.assetCardAccent ?? skin.headerText,
    // Small text stands on it. A header from a package may be darker than it says.
    'chip-bg': `rgb(255 255 255 / ${skin.isDark || skin.category === 'community' ? 10 : 40}%)`,
    divider: skin.border,
    'chart-seg-bg': skin.chartSegBg,
    'chart-seg-active-bg': skin.chartSegActive,
    'chart-seg-active-text': skin.chartSegActiveText,
    'asset-card-bg': skin.assetCardBg,
    'asset-card-text': skin.assetCardText ?? '#FFFFFF',
    'asset-card-subtext': skin.assetCardSubText ?? 'rgba(255, 255, 255, 0.75)',
    'asset-card-accent': skin.assetCardAccent ?? '#FFFFFF',
    'asset-card-border': skin.assetCardBorder ?? 'rgba(255, 255, 255, 0.15)',
    'tab-active': skin.tabActive,
    'character-avatar': picture(skin.characterAvatar),
    'card-bg': skin.cardBg ?? skin.assetCardBg,
  }
}

const picture = (address?: string) => (address ? `url('${address}')` : 'none')
