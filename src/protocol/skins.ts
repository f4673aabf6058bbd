import { Type, type Static } from 'typebox'
import type { SkinPackage } from '@/ledger/skins/package/skin-package'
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

/** A version of somebody's skin, with all that belongs to it. */
export interface PublishedSkin {
  id: string
  /** The `skinDigest` of the package. */
  digest: string
  package: SkinPackage
}
