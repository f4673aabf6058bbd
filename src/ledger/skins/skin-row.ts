import type { SkinTheme } from './catalogue'

/** A skin as the server offers it to somebody. */
export interface SkinCatalogRow {
  id: string
  name: string
  tag: string
  category: string
  /** A few emoji, separated by spaces. */
  deco: string
  character_avatar?: string
  theme_tokens: Pick<SkinTheme, 'headerBg' | 'headerBgImage' | 'cardBg'>
  /** It has a companion. */
  is_exclusive: boolean
  is_owned: boolean
  /** In points; 0 for a free skin. */
  points_price: number
  /** In points, for good. */
  permanent_points_price: number
  /** Of a skin that somebody made: where the server has its picture, if it has any. */
  preview_url?: string | undefined
  package_version?: string
}

/** Everybody has the classic ones. */
export const isClassic = ({ isExclusive, pointsPrice }: SkinTheme) => !isExclusive && !pointsPrice

export const skinRow = (skin: SkinTheme, isGiven = false): SkinCatalogRow => ({
  id: skin.id,
  name: skin.name,
  tag: skin.tag,
  category: skin.category ?? 'standard',
  deco: skin.deco,
  character_avatar: skin.characterAvatar,
  theme_tokens: { headerBg: skin.headerBg, headerBgImage: skin.headerBgImage, cardBg: skin.cardBg },
  is_exclusive: skin.isExclusive ?? false,
  is_owned: isGiven || isClassic(skin),
  points_price: skin.pointsPrice ?? 0,
  permanent_points_price: skin.permanentPointsPrice ?? 0,
})
