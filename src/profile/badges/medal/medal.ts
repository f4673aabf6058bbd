/*
 * Chooses the drawing and the colours of a badge's medal from its id and icon, and turns a size
 * into pixels. The drawing is looked up first, because paletteOf uses the result of motifOf as one
 * more mark beside the icon and the id. Both lookups stop at the first fitting row, so the order
 * of the rows is part of the result. There is no changing state: the same marks give the same
 * medal.
 */
import type { GLYPHS } from './glyphs'

export type Motif = keyof typeof GLYPHS

/** The ids and icons of the badges that bear each drawing. The first line that fits counts. */
const MOTIFS: [Motif, string[]][] = [
  ['galaxy', ['v10000', 'easter_night', '🌌']],
  ['supernova', ['v20000', '🪐']],
  ['sprout', ['s1', '🌱', '🥬']],
  ['lightning', ['s3', '⚡']],
  ['flame', ['s7', '🔥']],
  ['diamond', ['s21', 'diamond', '💎']],
  ['mountain', ['s100', '🏔️']],
  ['shield', ['s365', '🛡️']],
  ['crown', ['s1000', '👑']],
  ['hourglass', ['s1500', '⏳']],
  ['flag', ['v1', '🚩']],
  ['droplet', ['v100', '💧']],
  ['book', ['v500', 'life_book', '📚', '📖']],
  ['coin_pile', ['v1000', '🪙', '💰']],
  ['gear_chip', ['v1024', '💻']],
  ['chest', ['v5000', '🏛️']],
  ['croissant', ['food_breakfast', '🥐']],
  ['moon', ['food_midnight', '🌙']],
  ['boba', ['food_drink', '🧋']],
  ['hotpot', ['food_hotpot', '🍲']],
  ['coffee', ['food_coffee', '☕']],
  ['carrot', ['food_cook', '🥕']],
  ['feast', ['food_100', '🍽️']],
  ['train', ['travel_green', '🚇']],
  ['taxi', ['travel_taxi', '🚕']],
  ['airplane', ['travel_trip', '✈️']],
  ['globe', ['travel_overseas', '🌐']],
  ['fuel', ['travel_car', '⛽']],
  ['bicycle', ['travel_bike', '🚲']],
  ['tent', ['travel_outdoor', '⛺']],
  ['dress', ['life_cloth', '👗']],
  ['home', ['life_home', '🏡']],
  ['gamepad', ['life_game', '🎮']],
  ['clapper', ['life_movie', '🎬']],
  ['paw', ['life_pet', '🐾']],
  ['lotus', ['life_health', '🧘']],
  ['gift', ['life_toy', '🎁']],
  ['bank', ['asset_accounts', '🏦']],
  ['scales', ['asset_balance', '⚖️']],
  ['handshake', ['asset_debt', '🤝']],
  ['target', ['asset_budget', '🎯']],
  ['piggy', ['asset_save']],
  ['growth', ['asset_milestone', '📈']],
  ['clipboard', ['asset_review', '📋']],
  ['bird', ['easter_morning', '🕊️']],
  ['red_packet', ['easter_lucky', '🧧']],
  ['clock', ['easter_retro', '🕰️']],
  ['bee', ['easter_busy', '🐝']],
  ['fireworks', ['easter_holiday', '🎆']],
  ['trophy_flag', ['easter_monthend', '🏁']],
  ['lantern', ['event_spring', '🏮']],
  ['mooncake', ['event_moon', '🥮']],
  ['cake', ['event_anniv', '🎂']],
  ['rocket', ['special_pioneer', '🚀']],
]

/** The colours of a dial, from its light to its edge. */
export const PALETTES = {
  night: ['#6366F1', '#312E81', '#1E1B4B', '#090A1A'],
  nebula: ['#A855F7', '#7E22CE', '#4C1D95', '#1E0538'],
  meadow: ['#34D399', '#059669', '#064E3B', '#022C22'],
  sky: ['#38BDF8', '#0284C7', '#0C4A6E', '#082032'],
  ember: ['#FB923C', '#DC2626', '#7F1D1D', '#3B0808'],
  amethyst: ['#A855F7', '#6B21A8', '#3B0764', '#1E0538'],
  coral: ['#FB7185', '#E11D48', '#BE123C', '#4C0519'],
  honey: ['#FDE047', '#D97706', '#78350F', '#3B1806'],
  slate: ['#F8FAFC', '#E2E8F0', '#CBD5E1', '#94A3B8'],
} as const

/**
 * Palette names are checked by the compiler, but the owners listed below are plain strings. A
 * drawing renamed in GLYPHS must be renamed there by hand, or its badges may silently change
 * colour.
 */
export type Palette = keyof typeof PALETTES

/** The drawings, icons and ids to which each palette belongs. The first line that fits counts. */
const PALETTE_OWNERS: [Palette, string[]][] = [
  ['night', ['galaxy', '🌌', 'v10000', 'easter_night']],
  ['nebula', ['supernova', '🪐', 'v20000']],
  ['meadow', ['sprout', 'tent', 'carrot', '🌱', '🥬', '🏃', 's1']],
  ['sky', ['lightning', 'train', 'airplane', 'globe', 'gear_chip', 'gamepad', '⚡', '💻', 's3']],
  ['ember', ['flame', 'croissant', 'coffee', 'hotpot', 'boba', '🔥', '🥐', '☕', '🍲', 's7']],
  ['amethyst', ['diamond', 'mountain', 'hourglass', 'gift', 'clapper', '💎', '🌙', '🎬', 's21', 's100']],
  ['sky', ['book', 'clipboard', 'bank', '📚', '📑', '📊', '📈']],
  ['coral', ['flag', 'red_packet', 'lantern', 'cake', 'fuel', 'dress', 'target', '🧧', '🏮', '🚀']],
]

interface Marks {
  id?: string
  icon?: string
}

/**
 * Each row is tested against both marks before the next, so an icon in an earlier row beats an id
 * in a later one: 'asset_save' with '💰' gives coin_pile, the id alone gives piggy. Icons must be
 * equal as whole strings, including any variation selector.
 */
export function motifOf({ id = '', icon = '' }: Marks): Motif {
  // The empty array keeps the destructuring from throwing when no row fits; motif is then
  // undefined and becomes star.
  const [motif] = MOTIFS.find(([, marks]) => marks.includes(id) || marks.includes(icon)) ?? []
  return motif ?? 'star'
}

/**
 * The order of the three marks doesn't matter, only that of the rows. For 'asset_milestone' with
 * '📈' the drawing growth and the id own nothing, but the icon leads to sky.
 */
export function paletteOf({ id = '', icon = '' }: Marks): Palette {
  const marks = [motifOf({ id, icon }), icon, id]
  const [palette] = PALETTE_OWNERS.find(([, owners]) => marks.some((mark) => owners.includes(mark))) ?? []
  return palette ?? 'honey'
}

const SIZES = { micro: 22, xs: 26, sm: 52, md: 72, lg: 88, xl: 120 }
export type MedalSize = number | keyof typeof SIZES

/**
 * A number is taken as pixels unchanged, even 0, while 'lg' gives 88. A name that slips past the
 * types gets the 72 of md.
 */
export const pixelsOf = (size: MedalSize) => (typeof size === 'number' ? size : (SIZES[size] ?? SIZES.md))
