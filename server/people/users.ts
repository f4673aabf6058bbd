import { randomUUID } from 'node:crypto'
import { joinNumber } from '@/base/join-number'
import type { StoredUser } from '@/protocol/people'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { bookPoints } from './points'
import { randomCode } from './random-code'
import { giveFirstSkins } from './skins'

export interface User {
  id: string
  /** What they sign in with. It need not be a phone number. */
  phone: string
  password: string
  nickname: string | null
  avatar_url: string | null
  role: string
  invite_code: string
  status: number
  /** Whose login it is, if it belongs to another account. */
  main_account: string | null
}

export const NORMAL = 1
export const BANNED = 0
/** Deleted, but everything is still there. */
export const ARCHIVED = -1
/** An empty row that nobody finds. */
export const DELETED = -2
/** Under this name their records stay in the books of others. */
export const NAME_OF_THE_DELETED = '已注销用户'

/** Operators look after the server. Their accounts are nobody's in the family. */
export const isOperator = ({ role }: Pick<User, 'role'>) => role === 'admin'

/** What a person may see of themselves. */
export function describeUser({ id, phone: name, nickname, avatar_url, role, invite_code }: User): StoredUser {
  const phone = /^\d{11}$/.test(name) ? name : undefined
  return { id, username: name, phone, nickname, avatar_url, role, invite_code }
}

/** What somebody signs in with, as it is stored: a phone number, or a name whose case does not count. */
export const readName = (typed: string) => joinNumber(typed.trim().toLowerCase())

export function findUserByName(database: Database, name: string): User | undefined {
  return database.get('SELECT * FROM people WHERE phone = ?', name)
}

/** Somebody who has an account here. */
export function findPerson(database: Database, id: string): User | undefined {
  return database.get('SELECT * FROM people WHERE id = ?', id)
}

export function requirePerson(database: Database, id: string): User {
  const person = findPerson(database, id)
  if (!person) throw new Refusal(404, '没有找到这位用户')
  return person
}

export const countUsers = (database: Database) =>
  database.get<{ count: number }>('SELECT count(*) AS count FROM people')!.count

export interface NewUser {
  /** Only for somebody who had it before. */
  id?: string
  phone: string
  password: string
  nickname?: string
  role?: string
  invitedBy?: string
  mainAccount?: string
}

export function addUser(database: Database, person: NewUser): User {
  const user: User = {
    id: person.id ?? randomUUID(),
    phone: person.phone,
    password: person.password,
    nickname: person.nickname || null,
    avatar_url: null,
    role: person.role ?? 'user',
    invite_code: freeInviteCode(database),
    status: NORMAL,
    main_account: person.mainAccount ?? null,
  }
  database.run(
    `INSERT INTO users (id, phone, password, nickname, role, invite_code, main_account, invited_by, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    user.id,
    user.phone,
    user.password,
    user.nickname,
    user.role,
    user.invite_code,
    user.main_account,
    person.invitedBy ?? null,
    new Date().toISOString(),
  )
  bookPoints(database, user.id, { ai_points: 100_000, reason: '初始 AI 点数' })
  giveFirstSkins(database, user.id)
  return user
}

function freeInviteCode(database: Database): string {
  const code = randomCode(8)
  return database.get('SELECT 1 FROM users WHERE invite_code = ?', code) ? freeInviteCode(database) : code
}
