/*
 * Describes how operators page through skins by state and name, and the decision they send back on
 * one of them.
 */
import { Type, type Static } from 'typebox'
import type { CloudSkinVersion } from '../skins'

export type SkinReviewsQuestion = Static<typeof SkinReviewsQuestion>
/**
 * Page 0 or a size of 101 fails, while absent members pass without a default being filled in.
 */
export const SkinReviewsQuestion = Type.Object({
  page: Type.Optional(Type.Integer({ minimum: 1 })),
  page_size: Type.Optional(Type.Integer({ minimum: 1, maximum: 100 })),
  state: Type.Optional(
    Type.Enum(['all', 'pending', 'private', 'approved', 'rejected', 'disabled', 'withdrawn'], {
      otherwise: '作品状态无效',
    }),
  ),
  /** A part of the name. */
  keyword: Type.Optional(Type.String({ maxLength: 120 })),
})

export interface SkinReviewsPage {
  data: CloudSkinVersion[]
  total: number
  total_pages: number
}

export type SkinDecision = Static<typeof SkinDecision>
/**
 * `note` may be absent for each action, a rejection included.
 */
export const SkinDecision = Type.Object({
  action: Type.Enum(['approve', 'reject', 'disable'], { otherwise: '审核操作无效' }),
  note: Type.Optional(Type.String({ maxLength: 500, otherwise: '审核说明最多 500 字' })),
})
