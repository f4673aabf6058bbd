import { Type, type Static } from 'typebox'

const Flag = Type.Union([Type.Literal(0), Type.Literal(1)])

/** Brings somebody into a book, or changes what they may do there. */
export type MemberAssignment = Static<typeof MemberAssignment>
export const MemberAssignment = Type.Object({
  user_id: Type.String(),
  role: Type.Enum(['editor', 'admin', 'viewer'], { otherwise: '协同角色无效' }),
  can_add: Flag,
  can_edit: Flag,
  can_delete: Flag,
  can_export: Flag,
})

/** Somebody who is in a book of another, with what their role and their rights allow together. */
export interface AdminBookMember extends Omit<MemberAssignment, 'user_id'> {
  /** The person's. */
  id: string
  username: string
  nickname: string
}
