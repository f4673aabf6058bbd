import { Type, type Static } from 'typebox'
import { ZeroOrOne } from '../fields'

/** Brings somebody into a book, or changes what they may do there. */
export type MemberAssignment = Static<typeof MemberAssignment>
export const MemberAssignment = Type.Object({
  user_id: Type.String(),
  role: Type.Enum(['editor', 'admin', 'viewer'], { otherwise: '协同角色无效' }),
  can_add: ZeroOrOne,
  can_edit: ZeroOrOne,
  can_delete: ZeroOrOne,
  can_export: ZeroOrOne,
})

/** Somebody who is in a book of another, with what their role and their rights allow together. */
export interface AdminBookMember extends Omit<MemberAssignment, 'user_id'> {
  /** The person's. */
  id: string
  username: string
  nickname: string
}
