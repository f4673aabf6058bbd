import { Type, type Static } from 'typebox'
import { ZeroOrOne } from '../fields'

export type NewAccount = Static<typeof NewAccount>
export const NewAccount = Type.Object({
  username: Type.String(),
  password: Type.String(),
  nickname: Type.Optional(Type.String()),
  /** Operators have `admin`. */
  role: Type.Enum(['user', 'admin'], { otherwise: '权限角色无效' }),
})

/** A login that writes into the book of its main account, and has none of its own. */
export type NewSubAccount = Static<typeof NewSubAccount>
export const NewSubAccount = Type.Object({
  parent_user_id: Type.String(),
  username: Type.String(),
  password: Type.String(),
  nickname: Type.String(),
})

export type AccountState = Static<typeof AccountState>
export const AccountState = Type.Object({
  /** 1 lets somebody sign in, 0 bans them. */
  status: ZeroOrOne,
})

export type PasswordReset = Static<typeof PasswordReset>
export const PasswordReset = Type.Object({ new_password: Type.String() })

export type AccountRemoval = Static<typeof AccountRemoval>
export const AccountRemoval = Type.Object({
  /** The name of the account as the operator sees it, or CONFIRM. */
  confirm_text: Type.Optional(Type.String()),
  /** Deletes all that is theirs, too. Else nobody can sign in any more, and everything stays. */
  purge: Type.Optional(Type.Enum(['true', 'false'])),
})

export type PointsAdjustment = Static<typeof PointsAdjustment>
export const PointsAdjustment = Type.Object({
  user_id: Type.String(),
  delta_points: Type.Integer({ minimum: -1e9, maximum: 1e9, otherwise: '点数须为整数，一次不超过 10 亿' }),
  reason: Type.String(),
})

export interface PointsAdjusted {
  message: string
  new_balance: number
}
