import { Type, type Static } from 'typebox'
import type { SkinCatalogRow } from '@/ledger/skins/skin-row'

export type SkinsQuestion = Static<typeof SkinsQuestion>
export const SkinsQuestion = Type.Object({
  /** How many skins are known already. */
  offset: Type.Optional(Type.Integer({ minimum: 0 })),
})

export interface SkinsPage {
  data: SkinCatalogRow[]
  has_more: boolean
  /** Where the further page begins. */
  next_offset: number
}

export interface SkinBought {
  message: string
  /** What is left. */
  points: number
}
