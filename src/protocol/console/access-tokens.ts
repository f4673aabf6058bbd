import { Type, type Static } from 'typebox'

export type AccessTokensQuestion = Static<typeof AccessTokensQuestion>
export const AccessTokensQuestion = Type.Object({
  /** In the name or nickname of its owner, or in the part of the token that is still known. */
  search: Type.Optional(Type.String()),
  /** 1 valid, 0 banned or taken back. */
  status: Type.Optional(Type.Enum(['1', '0'], { otherwise: '令牌状态无效' })),
  page: Type.Optional(Type.Integer()),
  page_size: Type.Optional(Type.Integer()),
})

export interface AccessTokensPage {
  is_masked: boolean
  items: OpenApiTokenAuditRow[]
  total: number
  page: number
  total_pages: number
  /** Of all there are, whatever was looked for. */
  stats: { issued: number; valid: number }
}

export interface OpenApiTokenAuditRow {
  id: string
  username: string
  nickname: string
  name: string
  token_prefix: string
  status: number
  /** It was banned, and its owner has not taken it back since. */
  can_restore: boolean
  created_at: string
  last_used_at: string | null
  use_count: number
}

export type AccessTokenState = Static<typeof AccessTokenState>
export const AccessTokenState = Type.Object({
  /** 0 bans it, 1 undoes that. */
  status: Type.Integer({ minimum: 0, maximum: 1, otherwise: '令牌状态无效' }),
})
