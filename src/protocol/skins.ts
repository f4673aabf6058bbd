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

/** Its own rules say whether a package is in order: `validateSkinPackage`. */
export const SkinUpload = Type.Unsafe<SkinPackage>({})

/**
 * An upload is `private`, and `pending` once its author wants it to be public. Operators let it in (`approved`), return it
 * (`rejected`) or take it down (`disabled`). Its author can withdraw it at any time.
 */
export type SkinWorkState = 'private' | 'pending' | 'approved' | 'rejected' | 'disabled' | 'withdrawn'

/** A version of somebody's skin, as lists show it. */
export interface CloudSkinVersion {
  id: string
  /** The author's own name for it, which all its versions share. */
  work: string
  name: string
  version: string
  state: SkinWorkState
  /** What the operator said with the last decision, if anything. */
  review_note: string
  author: string
  license: string
}

/** A version of somebody's skin, with all that belongs to it. */
export interface PublishedSkin {
  id: string
  /** The `skinDigest` of the package. */
  digest: string
  package: SkinPackage
}
