import { Failure } from '@/base/failure'
import { ref } from 'vue'
import { characterSkins, classicSkins, companionCardColours, wallpaperSkins } from './builtin-skins'
import { gradient, paintSkin } from './paint-skin'

/** Colours are CSS colours, backgrounds CSS colours or gradients, pictures their addresses. */
export interface SkinTheme {
  id: string
  name: string
  tag: string
  category?:
    'character' | 'oriental' | 'luxury' | 'tech' | 'nature' | 'trend' | 'cozy' | 'community' | undefined
  /** The header is dark: what stands on it is light. */
  isDark: boolean
  headerBg: string
  headerBgImage?: string
  headerText: string
  headerSubText: string
  accent: string
  accentText: string
  border: string
  chartSegBg: string
  chartSegActive: string
  chartSegActiveText: string
  assetCardBg: string
  assetCardText?: string
  assetCardSubText?: string
  assetCardAccent?: string
  assetCardBorder?: string
  tabActive: string
  /** A few emoji, separated by spaces. */
  deco: string
  characterAvatar?: string
  frames?: string[]
  cardBg?: string
  /** A companion stands on the pages. */
  isExclusive?: boolean
  exclusiveBadge?: string
  pointsPrice?: number
  permanentPointsPrice?: number
}

export const DEFAULT_SKIN = 'amber_gold'
const PICTURES = '/assets/skins'
const CUSTOM_ID = /^(usr_[0-9a-f]{32}|local_[0-9a-f]{24})$/

const LEGACY_IDS: Record<string, string> = {
  default: 'amber_gold',
  amber: 'amber_gold',
  purple: 'space',
  orange: 'sunset',
  dune: 'sunset',
  green: 'matcha',
  forest: 'matcha',
  pink: 'cherry',
  blue: 'aurora',
  snow: 'aurora',
  mist: 'mountain',
  cat: 'cat_cafe',
  dog: 'cat_cafe',
}

export const builtinSkins: SkinTheme[] = [
  ...characterSkins.map(([id, name, tag, deco, exclusiveBadge, movement]) => ({
    id,
    name,
    tag,
    category: 'character' as const,
    deco,
    ...paintSkin(id, { headerTurn: 55, cardTurn: 60, border: 0.3 }),
    cardBg: gradient(companionCardColours[id], 60),
    characterAvatar: `${PICTURES}/${id}.png`,
    frames: [1, 2, 3, 4].map((number) => `${PICTURES}/frames/${movement}_0${number}.png`),
    isExclusive: true,
    exclusiveBadge,
  })),
  ...classicSkins.map(([id, name, tag, deco]) => ({ id, name, tag, deco, ...paintSkin(id) })),
  ...wallpaperSkins.map(([id, name, tag, deco, category, pointsPrice, permanentPointsPrice]) => ({
    id,
    name,
    tag,
    category,
    deco,
    pointsPrice,
    permanentPointsPrice,
    ...paintSkin(id, { headerTurn: 45, cardTurn: 55, subText: 0.82, chart: 0.18, cardSubText: 0.8 }),
    headerBgImage: `${PICTURES}/wallpapers/${id}.svg`,
  })),
]

const customSkins = new Map<string, SkinTheme>()

/** Rises whenever a user-made skin comes or goes: what is computed from skins reads it. */
export const customSkinVersion = ref(0)

/** The skin for any id ever stored: a former name, a user-made skin, or one that this device doesn't have. */
export function resolveSkin(id: string): SkinTheme {
  const known = LEGACY_IDS[id] ?? id
  return customSkins.get(known) ?? builtin(known) ?? builtin(DEFAULT_SKIN)!
}

export function registerCustomSkin(skin: SkinTheme) {
  if (!CUSTOM_ID.test(skin.id)) throw new Failure('自制皮肤标识无效')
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
    // Small text stands on it.
    'chip-bg': `rgb(255 255 255 / ${skin.isDark ? 10 : 40}%)`,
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

const builtin = (id: string) => builtinSkins.find((skin) => skin.id === id)
const picture = (address?: string) => (address ? `url('${address}')` : 'none')
