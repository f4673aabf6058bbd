import { Type, type Static } from 'typebox'
import { ZeroOrOne } from './fields'

export type MemberRole = 'owner' | 'admin' | 'editor' | 'viewer'

/** Someone who is in a book now, as the others see them. */
export interface BookMember {
  user_id: string
  member_alias: string
  avatar_emoji: string
  role: MemberRole
  /** Whether they bear a share of what the family spends. */
  is_settlement_participant: 0 | 1
  is_me: boolean
}

/** An empty alias is none. */
const Looks = {
  member_alias: Type.Optional(Type.String({ maxLength: 32, otherwise: '称谓最多 32 个字符' })),
  avatar_emoji: Type.Optional(Type.String({ maxLength: 16, otherwise: '头像只能是一个表情' })),
}

/** What members change of themselves, and of one another. */
export type MemberPatch = Static<typeof MemberPatch>
export const MemberPatch = Type.Object({ ...Looks, is_settlement_participant: Type.Optional(ZeroOrOne) })

export type InvitationRequest = Static<typeof InvitationRequest>
export const InvitationRequest = Type.Object({
  default_role: Type.Enum(['editor', 'viewer'], { otherwise: '邀请的成员最多只能协同记账' }),
  is_settlement_participant: ZeroOrOne,
  max_uses: Type.Integer({ minimum: 1, maximum: 100, otherwise: '一个口令可供 1–100 人使用' }),
  expire_days: Type.Integer({ minimum: 1, maximum: 30, otherwise: '口令的有效期为 1–30 天' }),
})

export interface BookInvitation {
  invite_code: string
  /** A message to the family, with the code in it. */
  share_text: string
}

export type JoinRequest = Static<typeof JoinRequest>
export const JoinRequest = Type.Object({ ...Looks, invite_code: Type.String() })

export interface BookJoined {
  message: string
  book_id: string
}
