import { Type, type Static } from 'typebox'
import { NewBook } from './books'
import { Id } from './fields'

const Phone = Type.String({ pattern: '^\\d{11}$', otherwise: '请输入正确的11位手机号码' })

/**
 * What a device holds of somebody whom the server may have lost: a backup from before they registered came back. With it they
 * go on as whom they were.
 */
export type HeldLedger = Static<typeof HeldLedger>
export const HeldLedger = Type.Object({
  user_id: Id,
  /** Their own ones. */
  books: Type.Array(
    Type.Object({ ...NewBook.properties, id: Id, proof: Type.Optional(Type.String({ maxLength: 64 })) }),
    { maxItems: 20 },
  ),
})

export type Registration = Static<typeof Registration>
export const Registration = Type.Object({
  phone: Phone,
  password: Type.String({ minLength: 6, otherwise: '设置的登录密码至少需要 6 位字符' }),
  code: Type.Optional(Type.String()),
  invite_code: Type.Optional(Type.String()),
  held: Type.Optional(HeldLedger),
})

export type PasswordLogin = Static<typeof PasswordLogin>
export const PasswordLogin = Type.Object({
  username: Type.String(),
  password: Type.String(),
  held: Type.Optional(HeldLedger),
})

/** Asks for a code by text message, with which one signs in afterwards. */
export type CodeRequest = Static<typeof CodeRequest>
export const CodeRequest = Type.Object({ phone: Phone })

export type CodeLogin = Static<typeof CodeLogin>
export const CodeLogin = Type.Object({
  phone: Phone,
  code: Type.String(),
  held: Type.Optional(HeldLedger),
})

/** The second step of a login: a code of the moment, or one of those kept for emergencies. */
export type SecondFactorLogin = Static<typeof SecondFactorLogin>
export const SecondFactorLogin = Type.Object({ temp_token: Type.String(), code: Type.String() })

/** Asks whether this is the password of the signed-in person. */
export type PasswordQuestion = Static<typeof PasswordQuestion>
export const PasswordQuestion = Type.Object({
  password: Type.String(),
  username: Type.Optional(Type.String()),
})

export interface LoginResponse {
  token?: string
  user?: StoredUser
  message?: string
  /** 202 together with `require_2fa`: the login waits for a second factor, and `temp_token` names it. */
  code?: number
  require_2fa?: boolean
  temp_token?: string
}

/** What a person may see of themselves. */
export interface StoredUser {
  id: string
  username?: string
  phone?: string
  nickname?: string | null
  avatar_url?: string | null
  role?: string
  invite_code?: string
}

/** By which a person brings in friends. */
export interface InviteInfo {
  invite_code: string
  /** How many have registered with it. */
  invite_count?: number
  /** Where they do so. Only a server that knows its own address tells. */
  share_url?: string
}

/** What the login screen may offer. */
export interface AuthConfig {
  sms_enabled: boolean
  allow_password_register: boolean
  /** Of a server that doesn't say so, WeChat can be tried. */
  wechat_enabled?: boolean
}
