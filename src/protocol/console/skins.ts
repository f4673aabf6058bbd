import { Type, type Static } from 'typebox'
import type { SkinCatalogRow } from '@/ledger/skins/skin-row'
import { ZeroOrOne } from '../fields'

/** A built-in skin, or the public work of somebody. */
export interface AdminSkinRecord extends Omit<SkinCatalogRow, 'is_owned'> {
  /** 0 once it is switched off: nobody can choose it. */
  is_enabled: 0 | 1
  total_wearers: number
  total_granted: number
}

export type SkinSwitch = Static<typeof SkinSwitch>
export const SkinSwitch = Type.Object({ is_enabled: ZeroOrOne })

export type HoldersQuestion = Static<typeof HoldersQuestion>
export const HoldersQuestion = Type.Object({
  page: Type.Optional(Type.Integer()),
  page_size: Type.Optional(Type.Integer()),
})

/** Somebody who has a skin, or wears one that is free for all. */
export interface SkinOwnershipRow {
  /** Of a free skin there is none. */
  ownership_id: number | null
  user_id: string
  nickname: string
  username: string
  obtain_type: 'REGISTRATION' | 'POINTS' | 'UPGRADE' | 'ADMIN_GRANT' | 'FREE'
  grant_reason: string
  is_wearing: boolean
}

export interface SkinUsageDetail {
  code: 200
  is_masked: boolean
  skin: { total_wearers: number; active_holders: number; total_holders: number }
  holders: SkinOwnershipRow[]
  page: number
  total_pages: number
}

export type SkinGrant = Static<typeof SkinGrant>
export const SkinGrant = Type.Object({
  /** Their id, their phone number or the name that they sign in with. */
  user_identifier: Type.String({ pattern: '\\S', otherwise: '请输入用户的 UID、手机号或用户名' }),
  reason: Type.String({ maxLength: 200, otherwise: '授权备注最多 200 字' }),
})
