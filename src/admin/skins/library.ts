import { findBuiltinSkin } from '@/ledger/skins/catalogue'
import { apiUrl } from '@/link/requests/addresses'
import type { AdminSkinRecord } from '@/protocol/console/skins'
import { skinPicture } from '@/skins/skin-picture'

export const KINDS = {
  ALL: { name: '全部装扮', holds: () => true },
  STANDARD: { name: '系统预设', holds: (skin: AdminSkinRecord) => !isCompanion(skin) && !isMade(skin) },
  CHARACTER: { name: '专属角色定制', holds: isCompanion },
  POINTS: { name: '积分兑换专区', holds: ({ points_price }: AdminSkinRecord) => points_price > 0 },
}

export type SkinKind = keyof typeof KINDS

export interface LibraryFilters {
  kind: SkinKind
  state: 'ALL' | 'ACTIVE' | 'DISABLED'
  typed: string
}

function isCompanion({ category, is_exclusive }: AdminSkinRecord) {
  return category === 'character' || is_exclusive
}

/** By one of the people here. */
export const isMade = ({ category }: AdminSkinRecord) => category === 'community'

/** Everybody may wear it: nobody has to be given it. */
export const isFree = ({ is_exclusive, points_price }: AdminSkinRecord) => !is_exclusive && !points_price

export function findSkins(skins: AdminSkinRecord[], { kind, state, typed }: LibraryFilters) {
  const wanted = typed.trim().toLowerCase()
  return skins.filter(
    (skin) =>
      KINDS[kind].holds(skin) &&
      (state === 'ALL' || (state === 'ACTIVE') === (skin.is_enabled === 1)) &&
      [skin.name, skin.id, skin.tag].some((text) => text.toLowerCase().includes(wanted)),
  )
}

/** The header of a skin, and what stands on it. */
export function pictureOf(skin: AdminSkinRecord) {
  const { preview_url, theme_tokens } = skin
  // A built-in picture is dark, or lies under a fade; what people have made gets one, too.
  if (!preview_url) return { background: skinPicture(skin), color: textOn(skin) }
  const headerBgImage = apiUrl(preview_url)
  return { background: skinPicture({ theme_tokens: { ...theme_tokens, headerBgImage } }), color: 'white' }
}

const textOn = ({ id, theme_tokens }: AdminSkinRecord) =>
  theme_tokens.headerBgImage ? 'white' : (findBuiltinSkin(id)?.headerText ?? 'white')
