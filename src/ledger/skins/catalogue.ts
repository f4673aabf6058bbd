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
  /** Lies over the whole picture, where a fade at its left is not enough. */
  headerVeil?: string | undefined
  headerText: string
  headerSubText: string
  accent: string
  accentText: string
  /** For figures on the header of each page, where the accents can't be read there. */
  headerAccent?: string
  headerAssetAccent?: string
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
  frames?: string[] | undefined
  cardBg?: string
  /** A companion stands on the pages. */
  isExclusive?: boolean
  exclusiveBadge?: string
  pointsPrice?: number
  permanentPointsPrice?: number
}

export const DEFAULT_SKIN = 'amber_gold'
/** What is stored for people who never chose a skin, or took their choice back. */
const NO_CHOICE = ['default', 'purple']
const PICTURES = '/assets/skins'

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

export const isSkinChosen = (choice?: string | null): choice is string =>
  Boolean(choice) && !NO_CHOICE.includes(choice!)

/** The skin that ships with the application under this id, or under a former one. */
export function findBuiltinSkin(id: string): SkinTheme | undefined {
  const known = LEGACY_IDS[id] ?? id
  return builtinSkins.find((skin) => skin.id === known)
}
